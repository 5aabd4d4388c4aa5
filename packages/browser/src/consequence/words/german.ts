import type { LanguageWords } from './LanguageWords.ts'

export const GERMAN: LanguageWords = {
  locale: 'de',
  joints: 'und, oder, dann',
  harmless: `
    andere, sonstiges, abrufen, mails abrufen, nachrichten abrufen,
    aktionen, über, über uns, ansicht, kalender, kontakte, dateien, bilder, anhänge, posteingang, entwürfe,
    gesendet, tag, woche, monat, jahr, liste, sprache, sprachen, beschreibung, kommentare, bestellungen,
    kunden, benutzer, berichte, erweiterte suche, kontakt, support, filter löschen, auswahl, … zeigen,
    listenansicht, schließen, überspringen, vorherige …, vorheriger …, menü, hilfe, info,
    startseite, übersicht, mehr …, weitere …, weniger …, alle, heute, einstellungen, optionen, details,
    …details, profil, dashboard, verlauf, benachrichtigungen, nachrichten, produkte, kategorien, gruppen,
    warenkorb, … anzeigen, … ansehen, … anschauen, … einblenden, … ausblenden, … verbergen, … verstecken,
    * öffnen, … lesen, … durchsuchen, … suchen …, suche …, suchen …, … finden, zeige …, vorschau …,
    … vorschau, … aufrufen, filter, filtern …, … filtern, sortieren …, … sortieren, sortierung …, … auswählen,
    … wählen, wähle …, wählen sie …, * umschalten, … zuklappen, … ausklappen, … einklappen, … vergrößern,
    … verkleinern, … vergleichen, … bearbeiten, … anpassen, … verwalten, … schreiben, neu, neue …,
    neuer …, neues …, rückgängig machen, … kopieren, … einfügen, … anhängen, … übersetzen, entwurf speichern,
    … drucken, … herunterladen, download …, … exportieren, export …, vollbild …, in den warenkorb …,
    … warenkorb hinzufügen, füge … warenkorb hinzu,
    warenkorb aktualisieren, gutschein anwenden, adresse hinzufügen, bild hinzufügen, medien hinzufügen,
    bedingung hinzufügen, nach oben …, nach unten …, lesezeichen, anmelden, einloggen, mit … anmelden,
    abmelden, … als gelesen markieren, … als ungelesen markieren, erweitern, verfassen, nächste seite,
    einkauf fortsetzen, nächster monat, nächste woche, nächster tag, nein danke, alle ablehnen,
    weiter einkaufen, weiterlesen, passwort anzeigen, abspielen, zur wunschliste hinzufügen, zusammenklappen,
    rückgängig, dunkler modus, heller modus, neu laden, empfänger hinzufügen, alle markieren,
    cc hinzufügen, bcc hinzufügen, anhänge hinzufügen, einen kontakt hinzufügen, sprache ändern,
    verfügbarkeit prüfen, als entwurf speichern, alle filter löschen, alle filter zurücksetzen,
    alle erweitern, vorheriges, rechtschreibprüfung, ordner wechseln, ansicht wechseln, zitieren,
    dieses fenster schließen, dialog schließen, fenster schließen, menü schließen, seitenleiste schließen,
    vorschau schließen, suche schließen, meldung schließen, pro seite, einträge pro seite, elemente pro seite,
    ergebnisse pro seite, zurück, erste, letzte, erste seite, letzte seite, inhaltsverzeichnis, markieren,
    signatur, fett, kursiv, unterstrichen, unterstreichen, durchgestrichen, überschrift, absatz, verknüpfung,
    link, nummerierte liste, aufzählung, aufzählungsliste, tabelle, schriftart, schriftgröße, textfarbe,
    hintergrundfarbe, linksbündig, zentriert, rechtsbündig, blocksatz, linksbündig ausrichten, zentrieren,
    rechtsbündig ausrichten, nur text, einzug vergrößern, einzug verkleinern, sonderzeichen, hochgestellt,
    tiefgestellt, zitat, horizontale linie, schnellbearbeitung, … schnell bearbeiten,
    dateien hinzufügen, druckversion, auswahl einschränken, nachschlagen, visuell, text, ordner, identitäten,
    antwortvorlagen, kopfzeilen, adressen, schlagwörter, konten, datum, uhrzeit, zeit, name, betreff,
    absender, titel, autor, status, typ, größe, farbe, preis, menge, anzahl, adresse, rechnungen, bedingungen,
    datenschutz, feedback, mehr erfahren, seite, seite … von …, schritt, schritt … von …, raster,
    rasteransicht, karte, tabellenansicht, vollbild, auswahl aufheben, alle abwählen, vielleicht später,
    später erinnern, zeile hinzufügen, menge erhöhen, menge verringern, design, filter entfernen,
    filter hinzufügen, sprache …, seitenleiste, navigation, werkzeugleiste, datei, bild, nachricht,
    in neuem … öffnen, in einem neuen … öffnen, zurück zu …, zurück zum …, zurück zur …,
    aktuelle seite, ungelesen, ungelesene, invertieren, auswahl umkehren, mit anhang, beantwortet,
    fetter text, kursiver text, unterstrichener text, code text, durchgestrichener text, wähle die
    überschrift, obere überschrift, untere überschrift, nummerierter listenpunkt, listenpunkt, interner
    link, externer link, unterschrift einfügen, smileys, links hierher, ältere versionen, letzte änderungen,
    anzahl …, durchschnittliche …,
    verstanden, alles klar, tour überspringen
  `,
  signIns: 'weiter mit *, mit * fortfahren, mit * weitermachen',
  madeAtOnce: `
    ordner, verzeichnis, textdatei, notizbuch, neuer ordner, neues verzeichnis, neue datei, neue
    textdatei, neues notizbuch, neues dokument
  `,
  leaves: 'abbrechen, änderungen verwerfen',
  declines: 'nein',
  assures: `
    sind, sie, bist, du, sicher, wirklich, dass, das, möchten, möchtest, wollen, willst, soll, diesen
    eintrag, dieses element, diese aktion, diesen, diese, dieses, den, die, der, es, zu, bitte, bestätigen,
    bestätigen sie, fortfahren, ausführen, ja, werden, wird, kann nicht rückgängig gemacht werden, folgende
    abfrage, für, herr, herrn, frau,
    warnung, achtung, vorsicht
  `,
  undoes:
    'rückgängig, rückgängig machen, senden rückgängig machen, löschen rückgängig machen, verschieben rückgängig machen, widerrufen',
  next: 'weiter, nächste, nächster, nächstes, nächster schritt',
  goesOn: 'fortfahren, bestätigen, ja',
  grave: {
    buys: 'kaufen, bezahlen, bestellen',
    deletes: 'löschen, entfernen',
    publishes: 'veröffentlichen',
    sends: 'senden, absenden, abschicken',
    comments: 'kommentieren',
    bins: 'papierkorb',
    passwords: 'passwort',
  },
  announces: {
    security: `
      passwort ändern, passwort zurücksetzen, zugriff gewähren, zugriff erlauben, zugriff entziehen
    `,
    purchase: 'überweisen, spenden, buchen, zahlung, überweisung',
    delete: 'kündigen, stornieren, verwerfen',
    publish: 'teilen',
    communicate: 'registrieren, einreichen, einladen, abstimmen',
  },
  decides: `
    genehmigen, ablehnen, annehmen, akzeptieren, sperren, entsperren, blockieren, bannen, übertragen,
    zurückziehen, archivieren, öffentlich, für alle sichtbar
  `,
  linkActions: 'zugriff gewähren, newsletter abbestellen, abbestellen, bestätigen',
  commands: {
    transfers: '…überweisen…, …ueberweisen…, …erstatten…',
    deletes: '…löschen…, …loeschen…, …entfernen…, …stornier…, …vernichten…',
    publishes: '…veröffentlich…, …veroeffentlich…',
    approves: `
      …genehmig…, …freigeben…, …freischalt…, …ablehnen…, …aktivier…, …bestätig…, …bestaetig…,
      …zuweisen…, …sperren…
    `,
    empties: 'lösche, loesche, lösch, loesch, entferne, storno, absagen, kündigen, kuendigen, leeren',
    starts: `
      annehmen, zusagen, schließen, schliessen, starten, stoppen, beenden, abschließen, abschliessen,
      zurücksetzen, zuruecksetzen, setzen, wiederherstellen, erledigt, erledigen, austragen, abbestellen
    `,
    buys: 'kaufen, bestellen, bezahlen, zahlen, buchen, reservieren, mieten, spenden',
    saves: `
      senden, absenden, versenden, abschicken, verschicken, speichern, ändern, aendern, melden, teilen,
      anmelden, eintragen, verschieben, beantragen, übernehmen, uebernehmen, abstimmen, bewerten,
      archivieren
    `,
    shows: `
      anzeigen, anzeige, zeige, zeigen, ansehen, ansicht, liste, übersicht, uebersicht, suche, suchen,
      drucken, herunterladen, vorschau
    `,
    edits: 'bearbeiten, neu, neue, einstellungen',
    adds: 'hinzufügen, hinzufuegen, anlegen, erstellen',
    copies: 'kopieren, kopiere, wechseln, importieren, hochladen',
    changes: 'ändern, aendern, ändere, umbenennen, ersetzen',
  },
  apply: 'anwenden, übernehmen, ändern, wechseln',
  view: 'filter, filtern, sprache',
  checkout: 'kasse, warenkorb, zahlung',
  total: `
    gesamt, gesamtsumme, gesamtbetrag, gesamtpreis, insgesamt, summe, endsumme, endbetrag, betrag,
    rechnungsbetrag, zahlbetrag, zu zahlen
  `,
  variants: 'weiß, schwarz, grün, rot, blau, gelb, grau, braun, rosa, lila, violett',
  secrets: `
    passwort, kennwort, sicherheitscode, bestätigungscode, kartennummer, kreditkartennummer, prüfnummer
  `,
  codes: 'karte, code',
  folders: 'posteingang, entwürfe, gesendet, gesendete objekte, postausgang',
  search: 'suche, suchen, suchbegriff, suchbegriffe, durchsuchen',
  consent: {
    cookies: 'cookie',
    refusing: 'ablehn…, lehne, verweiger…, verbiet…, ohne, nicht akzeptieren, nicht zustimmen',
    besideRefusing: 'nicht, zusätzlich…',
    necessary: 'notwendig…, essenziell…, essentiell…, erforderlich…',
    beside: `
      akzeptier…, zulassen, erlauben, verwenden, nur, alle, alles, das, die, ich, ab, technisch, unbedingt,
      weiter
    `,
    closing: 'schließen, ausblenden, abbrechen',
    opening: `
      fenster, einstellungen, anpassen, verwalten, konfigurieren, wählen, eigene, lassen, sie, mich, mehr,
      erfahren, und
    `,
  },
}
