import type { LanguageWords } from './LanguageWords.ts'

export const DUTCH: LanguageWords = {
  locale: 'nl',
  joints: 'en, dan',
  harmless: `
    andere, overige, acties, weergave, agenda, bestanden, afbeeldingen, bijlagen, postvak in, concepten,
    verzonden, dag, week,
    maand, jaar, lijst, taal, talen, beschrijving, reacties, opmerkingen, bestellingen, klanten, gebruikers,
    rapporten, bron, contact, verversen, wijzig, doorzoek …, lijstweergave, … samenvouwen,
    … als gelezen markeren, sluiten, sluit, overslaan, vorige …, ga naar …, naar …,
    lees …, menu, help, hulp, info, informatie, home, startpagina, meer …, alles, alle, vandaag, instellingen,
    voorkeuren, opties, …opties, details, …details, profiel, dashboard, geschiedenis, meldingen, notificaties,
    berichten, producten, categorieën, groepen, winkelwagen, toon …, … tonen, … weergeven, bekijk …,
    … bekijken, bekijken …, verberg …, … verbergen, verbergen …, open *, * openen, openen *, … lezen,
    bladeren …, blader …, … doorzoeken, voorbeeld …, zoek …, zoeken …, … zoeken, vind …, filter, filters,
    filteren …, filter op …, filters toepassen, filter toepassen, filter verwijderen, sorteer …, sorteren …,
    sortering …, selecteer …, … selecteren, selecteren …, kies …, … kiezen, uitklappen …, inklappen …,
    … uitklappen, … inklappen, … uitvouwen, * herladen, … vergelijken, bewerk …, … bewerken, bewerken …,
    … aanpassen, aanpassen …, … beheren, beheer …, beheren …, opstellen …, … opstellen, schrijven, schrijf …,
    nieuw, ongedaan maken, kopieer …, … kopiëren, kopiëren …, plakken …, invoegen …, … invoegen, … bijvoegen,
    vertalen …, concept opslaan, opslaan als concept, afdrukken …, … afdrukken, download …, downloaden …,
    … downloaden, exporteer …, exporteren …, … exporteren, … afspelen, volledig scherm …, toevoegen aan *,
    winkelwagen bijwerken, voeg … winkelwagen, coupon toepassen, adres toevoegen, afbeelding toevoegen, voorwaarde toevoegen,
    … markeren als gelezen, omhoog …, omlaag …, inloggen …, afmelden, uitloggen, markeer … gelezen, aanmelden,
    terug, terug naar …, nieuw bericht, nieuwe pagina, nieuw bestand, doorgaan met winkelen, bewaar concept,
    volgende pagina, volgende maand, volgende week, nee bedankt, alles weigeren, verder winkelen, nieuwe map,
    nieuw contact, toon wachtwoord, wachtwoord weergeven, in winkelwagen, laad meer, voorvertoning, afspelen,
    ga terug, selectie wissen, zoekopdracht wissen, ontvangers toevoegen, overzicht, verplaats naar boven,
    verplaats naar beneden, maak ongedaan, bijlagen toevoegen, cc toevoegen, bcc toevoegen,
    voeg een contact toe, nieuw adres toevoegen, alle filters wissen, taal wijzigen, weergave wisselen,
    sluit dit venster, bewerking annuleren, spelling controleren, beschikbaarheid controleren,
    markeren als ongelezen, citeren, draaien, ververs, afbreken, vinden, oplopend sorteren, aflopend sorteren,
    maak een nieuw bericht, bewaar als concept, zoekresultaten, inzoomen, venster sluiten,
    dialoogvenster sluiten, menu sluiten, sluit venster, sluit menu, zijbalk sluiten, melding sluiten,
    per pagina, items per pagina, rijen per pagina, resultaten per pagina, eerste, laatste, eerste pagina,
    laatste pagina, inhoudsopgave, handtekening, vet, cursief, onderstrepen, onderstreept, doorhalen,
    doorgestreept, kop, alinea, koppeling, link, genummerde lijst, opsomming, tabel, lettertype,
    lettergrootte, tekstkleur, achtergrondkleur, links uitlijnen, centreren, rechts uitlijnen, uitvullen,
    platte tekst, inspringing vergroten, inspringing verkleinen, speciale tekens, superscript, subscript,
    citaat, opmaak wissen, snel bewerken, bestanden toevoegen, printversie, afdrukversie, visueel, tekst,
    mappen, identiteiten, adressen, labels, accounts, datum, tijd, naam, onderwerp, afzender, titel, auteur,
    status, type, grootte, maat, kleur, prijs, aantal, adres, facturen, voorwaarden, privacy, meer informatie,
    pagina, pagina … van …, stap, stap … van …, raster, kaart, alles deselecteren, misschien later,
    herinner me later, rij toevoegen, aantal verhogen, aantal verlagen, thema, filter toevoegen, taal …,
    zijbalk, navigatie, bestand, map, afbeelding, bericht, openen in …, in nieuw … openen, verlanglijst,
    log in, log in met …,
    huidige pagina, ongelezen, selectie omkeren, met bijlage,
    vetgedrukte tekst, cursieve tekst, onderstreepte tekst, code tekst, doorgestreepte tekst, koptekst, kies
    koptekst, hogere koptekst, lagere koptekst, geordende lijst, ongeordende lijst, interne link, externe
    link, horizontale lijn, handtekening invoegen, smileys, voeg plaatjes en andere bestanden toe,
    referenties, oude revisies, recente aanpassingen, inhoud,
    aantal …,
    begrepen, rondleiding overslaan
  `,
  signIns: 'doorgaan met *, ga verder met *, verder met *',
  madeAtOnce: `
    tekstbestand, notitieboek, nieuwe map, nieuw bestand, nieuw notitieboek, nieuw document
  `,
  leaves: 'annuleren, annuleer, wijzigingen negeren, wijzigingen verwerpen',
  declines: 'nee',
  assures: `
    weet, u, je, zeker, dat, wil, wilt, echt, dit item, deze actie, dit, deze, de, het, doorgaan,
    bevestigen, bevestig, ja, te, worden, kan niet ongedaan worden gemaakt, volgende sql query, uitvoeren,
    waarschuwing, let op
  `,
  undoes: 'ongedaan maken, maak ongedaan, verzenden ongedaan maken, verwijderen ongedaan maken',
  next: 'volgende, volgende stap',
  goesOn: 'doorgaan, bevestigen, ja',
  grave: {
    buys: 'kopen, betalen',
    deletes: 'verwijderen',
    publishes: 'publiceren',
    sends: 'versturen, verzenden',
    bins: 'prullenbak',
    passwords: 'wachtwoord',
  },
  announces: {
    security: 'wachtwoord wijzigen, toegang verlenen, toegang intrekken',
    purchase: 'bestelling, reserveren, doneren, betaling, overschrijving',
    delete: 'abonnement opzeggen, abonnement annuleren',
    publish: 'delen',
    communicate: 'aanvragen, indienen, uitnodigen, stemmen',
  },
  decides: `
    goedkeuren, afwijzen, accepteren, blokkeren, deblokkeren, verbannen, intrekken, overdragen, archiveren,
    openbaar, zichtbaar voor iedereen
  `,
  linkActions: 'toegang verlenen, afmelden voor, uitschrijven, bevestigen',
  commands: {
    transfers: '…terugbetal…, …overmaken…',
    deletes: '…verwijder…, …vernietig…',
    publishes: '…publiceer…, …publiceren…',
    approves: `
      …goedkeur…, …afwijz…, …activeer…, …activeren…, …bevestig…, …blokkeer…, …blokkeren…, …toewijz…,
      …vergrendel…
    `,
    empties: 'wis, annuleer, annuleren, opzeggen, afzeggen, leegmaken, prullenbak',
    starts: `
      accepteer, accepteren, weiger, weigeren, sluit, sluiten, heropen, start, starten, stoppen,
      herstel, herstellen, markeer, voltooien, afronden, uitnodigen, archiveer, archiveren, afmelden,
      uitschrijven
    `,
    buys: 'koop, kopen, betaal, betalen, bestel, bestellen, boek, reserveer, reserveren, doneer, huren',
    saves: `
      verstuur, versturen, verzend, verzenden, opslaan, bewaar, bewaren, aanmelden, inschrijven,
      ondertekenen, stemmen, verplaats, verplaatsen, wijzig, beantwoorden, aanvragen, bijwerken
    `,
    shows: `
      toon, tonen, bekijk, bekijken, weergeven, lijst, overzicht, zoek, zoeken, afdrukken, downloaden
    `,
    edits: 'bewerk, bewerken, nieuw, nieuwe, instellingen',
    adds: 'toevoegen, aanmaken',
    copies: 'kopieer, kopiëren, importeren, uploaden',
    changes: 'wijzig, wijzigen, hernoem, hernoemen, vervangen',
  },
  apply: 'toepassen, wijzigen',
  view: 'filter, filters, filteren, taal',
  checkout: 'winkelwagen, betaling',
  total: 'totaal, totaalbedrag, totaalprijs, bedrag, te betalen',
  variants: 'wit, zwart, groen, rood, blauw, geel, grijs, bruin, roze, oranje, paars',
  secrets: 'wachtwoord, beveiligingscode, verificatiecode, kaartnummer',
  codes: 'kaart, code',
  folders: 'postvak in, concepten, verzonden, verzonden items',
  search: 'zoek, zoeken, zoekopdracht',
  consent: {
    cookies: 'cookie',
    refusing: 'weiger…, afwijz…, zonder, niet accepteren, niet akkoord',
    besideRefusing: 'niet, optione…',
    necessary: 'noodzakelijk…, essentië…, functionele',
    beside: `
      accepteren, aanvaard…, toestaan, gebruik, alleen, enkel, de, te, ik, strikt, doorgaan
    `,
    closing: 'sluit, sluiten, verbergen, annuleren',
    opening: `
      cookiesbanner, venster, instellingen, voorkeuren, beheer…, beheren, aanpassen, kiezen, laat, toon
    `,
  },
}
