import type { LanguageWords } from './LanguageWords.ts'

export const ITALIAN: LanguageWords = {
  locale: 'it',
  joints: 'e, ed, poi',
  harmless: `
    inserisci link, inserisci collegamento, inserisci immagine, inserisci tabella, inserisci riga …,
    inserisci colonna …, inserisci blocco …, inserisci file,
    azioni, calendario, contatti, file, immagini, allegati, posta in arrivo, bozze, giorno, settimana, mese,
    anno, elenco, lista, lingua, lingue, descrizione, commenti, ordini, clienti, utenti, statistiche,
    rapporti, sorgente, supporto, cronologia …, entra, collegati, aggiungi media, aggiungi video,
    chiudi, salta, indietro, torna …, precedente, vai …, leggi …, menu, aiuto, info, informazioni, home,
    altro, altri …, altre …, più …, tutto, tutti, oggi, impostazioni, preferenze, opzioni …, dettagli …,
    profilo, pannello di controllo, notifiche, messaggi, prodotti, categorie, gruppi, carrello, mostra …,
    visualizza …, vedi …, nascondi …, apri *, sfoglia …, esplora …, anteprima …, vista …, scopri …, cerca …,
    ricerca …, trova …, filtra …, filtro, filtri, ordina per …, ordinamento …, seleziona …, scegli …,
    attiva/disattiva *, espandi …, comprimi …, riduci …, ingrandisci …, zoom …, carica altro,
    carica altri …, confronta …, personalizza …, gestisci …, gestione …, configura …, componi …, scrivi …, nuovo …,
    nuova …, copia …, taglia, incolla …, allega …, traduci …, salva bozza, salva come bozza,
    stampa …, scarica …, esporta …, aggiungi al *, aggiungi alla *, aggiorna carrello,
    aggiungi … carrello, inserisci un nuovo …, inserisci una nuova …,
    aggiorna il carrello, applica coupon, aggiungi indirizzo, aggiungi immagine, aggiungi condizione,
    sposta su, sposta in alto, sposta in basso, accedi …, esci, disconnetti, segna … letto, segna … letti,
    segna come letto, segna come non letto, pagina successiva, pagina precedente, per saperne di più,
    continua a fare acquisti, scaricare, mese successivo, settimana successiva, no grazie, rifiuta tutto,
    continua lo shopping, mostra password, riproduci, contrassegna come letto, ricarica, tutte,
    annulla selezione, cruscotto, ulteriori informazioni, aggiungi nuovo, aggiungi allegati, aggiungi cc,
    aggiungi ccn, aggiungi bcc, aggiungi un contatto, aggiungi destinatari, aggiungi nuovo indirizzo,
    cancella tutti i filtri, cambia lingua, cambia vista, chiudi questa finestra, annulla modifica,
    verifica ortografia, segna tutti come letti, contrassegna tutti come letti, visualizzazione,
    applica codice sconto, chiudi finestra, chiudi la finestra, chiudi finestra di dialogo, chiudi menu,
    chiudi pannello, chiudi anteprima, chiudi messaggio, per pagina, elementi per pagina, righe per pagina,
    risultati per pagina, prima pagina, ultima pagina, indice, sommario, grassetto, corsivo, sottolineato,
    barrato, titolo, paragrafo, collegamento, elenco numerato, elenco puntato, tabella, carattere,
    dimensione carattere, colore testo, colore del testo, colore sfondo, colore di sfondo, allinea a sinistra,
    centra, allinea al centro, allinea a destra, giustifica, testo semplice, aumenta rientro, riduci rientro,
    caratteri speciali, apice, pedice, citazione,
    modifica rapida, aggiungi file, versione stampabile, visuale, testo, cartelle, identità, intestazioni,
    indirizzi, etichette, account, data, ora, nome, oggetto, mittente, autore, stato, tipo, dimensione,
    colore, prezzo, quantità, indirizzo, fatture, condizioni, privacy, pagina, pagina … di …, passaggio,
    passaggio … di …, passo … di …, griglia, mappa, schermo intero, deseleziona tutto, forse più tardi,
    ricordamelo più tardi, aggiungi riga, aumenta quantità, diminuisci quantità, tema, aggiungi filtro …,
    lingua …, barra laterale, navigazione, cartella, immagine, messaggio, apri in …, preferiti,
    pagina corrente, non letto, non letti, inverti, inverti selezione, con allegato,
    codice, seleziona il titolo, titolo superiore, titolo inferiore, collegamento interno, collegamento
    esterno, riga orizzontale, inserisci la firma, smiley, inserisci immagini o altri file, puntano qui,
    revisioni precedenti, ultime modifiche,
    numero di …,
    ho capito, salta il tour
  `,
  signIns: 'continua con *',
  madeAtOnce: `
    cartella, directory, file di testo, taccuino, nuova cartella, nuova directory, nuovo file, nuovo
    taccuino, nuovo documento
  `,
  leaves: 'annulla, annulla modifiche, scarta modifiche, scarta le modifiche',
  declines: 'no',
  assures: `
    sei, sicuro, sicura, di, voler, vuoi, vuole, desidera, desideri, davvero, questo elemento, questa
    azione, questo, questa, il, la, lo, continuare, procedere, confermare, conferma, sì, è, irreversibile,
    non può essere annullata, eseguire la seguente query,
    attenzione, avvertenza
  `,
  undoes:
    "annulla, annulla invio, annulla l'invio, annulla eliminazione, annulla l'eliminazione, annulla spostamento",
  next: 'avanti, successivo, successiva, prossimo, prossima, passaggio successivo',
  goesOn: 'continua, conferma, sì',
  grave: {
    buys: 'acquista, paga, inserisci ordine',
    deletes: 'elimina, cancella',
    publishes: 'pubblica',
    sends: 'invia',
    bins: 'cestino',
    passwords: 'password',
  },
  announces: {
    security: 'cambia password, reimposta password, concedi accesso, revoca accesso',
    purchase: 'ordine, prenota, dona, pagamento, bonifico',
    delete: 'rimuovi',
    publish: 'condividi',
    communicate: 'iscriviti, invita, vota',
  },
  decides: `
    approva, rifiuta, accetta, blocca, sblocca, banna, revoca, trasferisci, archivia, pubblico,
    visibile a tutti
  `,
  linkActions: 'concedi accesso, rimuovi, annulla iscrizione, disiscriviti, conferma',
  commands: {
    transfers: '…rimbors…',
    deletes: '…eliminare…, …cancellare…, …rimuov…',
    publishes: '…pubblicare…',
    approves: '…rifiutare…, …attivare…, …abilitare…, …confermare…, …bloccare…, …assegnare…, …autorizzare…',
    empties: 'elimina, cancella, annulla, annullare, disdire, disdici, svuota, svuotare, cestino',
    starts: `
      accetta, accettare, rifiuta, attiva, disattiva, conferma, blocca, sblocca, assegna, chiudi,
      chiudere, riapri, avvia, ferma, riavvia, ripristina, segna, termina, invita, archivia, pubblica
    `,
    buys: `
      compra, comprare, acquista, acquistare, paga, pagare, ordina, ordinare, prenota, prenotare, dona
    `,
    saves: `
      invia, inviare, manda, salva, salvare, condividi, iscrivi, firmare, vota, valutare, sposta,
      cambia, rispondi, richiedi, aggiorna, registra
    `,
    shows: 'vedi, mostra, visualizza, lista, elenco, dettaglio, cerca, ricerca, stampa, scarica, anteprima',
    edits: 'modifica, nuovo, nuova, impostazioni',
    adds: 'aggiungi, crea',
    copies: 'copia, copiare, importa, importare',
    changes: 'cambia, cambiare, rinomina, rinominare, sostituisci, sostituire',
  },
  apply: 'applica, cambia',
  view: 'filtro, filtri, filtra, lingua',
  checkout: 'carrello, pagamento',
  total: 'totale, importo, somma, da pagare',
  variants: 'bianco, nero, verde, rosso, blu, giallo, grigio, marrone, arancione, viola',
  secrets: `
    password, codice di sicurezza, codice di verifica, numero della carta, numero di carta
  `,
  codes: 'codice, carta',
  folders: 'posta in arrivo, bozze, inviati, posta inviata',
  search: 'cerca, ricerca',
  consent: {
    cookies: 'cookie',
    refusing: 'rifiut…, nega, senza, non accetto',
    besideRefusing: 'non, opzional…',
    necessary: 'necessari…, essenzial…, tecnic…',
    beside: 'accett…, consent…, tutti, tutto, il, tecnicamente, strettamente, continua',
    closing: 'chiud…, nascondi, annulla',
    opening: `
      il, finestra, impostazioni, preferenze, gestisci, cambia, scegliere, lasciatemi, le, dei, scopri, di,
      più
    `,
  },
}
