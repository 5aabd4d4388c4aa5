import type { LanguageWords } from './LanguageWords.ts'

export const POLISH: LanguageWords = {
  locale: 'pl',
  joints: 'i, oraz, lub',
  harmless: `
    inne, akcje, działania, wyszukiwanie, kalendarz, kontakty, pliki, obrazy, załączniki, odebrane, szkice, wysłane,
    dzień, tydzień, miesiąc, rok, lista, język, języki, opis, komentarze, zamówienia, klienci, użytkownicy,
    statystyki, źródło, wyszukiwanie zaawansowane, o nas, kontakt, historia …, przeszukaj …, rosnąco,
    malejąco, edycja, widok …, zamknij, pomiń, wstecz, wróć …, powrót …, poprzedni …, poprzednia …,
    przejdź …, idź …, kontynuuj zakupy, czytaj …, menu, pomoc, informacje, strona główna, więcej …, wszystko,
    wszystkie, dzisiaj, dziś, ustawienia, preferencje, opcje …, szczegóły …, profil, powiadomienia,
    wiadomości, produkty, kategorie, grupy, koszyk, pokaż …, wyświetl …, zobacz …, ukryj …, otwórz *,
    przeglądaj …, podgląd …, podejrzyj, dowiedz się więcej, szukaj …, wyszukaj …, znajdź …, filtruj …, filtr,
    filtry, zastosuj filtry, sortuj …, sortowanie …, wybierz …, zaznacz …, przełącz *, rozwiń …, zwiń …,
    wczytaj więcej …, załaduj więcej …, odśwież *, sprawdź pisownię, porównaj …, edytuj …, dostosuj …,
    zarządzaj …, napisz …, nowy …, nowa …, nowe …, ponów, kopiuj …, skopiuj …, wklej …, wstaw …, załącz …,
    zapisz szkic, zapisz wersję roboczą, drukuj …, wydrukuj …, pobierz …, eksportuj …, eksport …, odtwórz …,
    dodaj do *, aktualizuj koszyk, zastosuj kupon, dodaj adres, dodaj załącznik, dodaj obraz, dodaj warunek,
    przesuń …, zaloguj …, wyloguj …, oznacz jako przeczytane, oznacz … jako przeczytane, następna strona,
    następny miesiąc, następny tydzień, nie dziękuję, odrzuć wszystkie, pokaż hasło, odtwarzaj, pulpit,
    dodaj nowy, wyczyść wyszukiwanie, dodaj odbiorców, wyczyść zaznaczone, panel główny, informacja,
    dodaj załączniki, dodaj dw, dodaj udw, dodaj cc, dodaj bcc, dodaj kontakt, dodaj nowy adres,
    wyczyść wszystkie filtry, wyczyść filtry, zmień język, zmień widok, zamknij to okno, anuluj edycję,
    oznacz jako nieprzeczytane, cytuj, obróć, wybór, do góry, utwórz nową wiadomość, zapisz kopię roboczą,
    zastosuj kod rabatowy, poprzednie, zamknij okno, zamknij okno dialogowe, zamknij menu, zamknij panel,
    zamknij podgląd, na stronę, na stronie, elementów na stronę, wierszy na stronę, wyników na stronę,
    pierwsza, ostatnia, pierwsza strona, ostatnia strona, spis treści, podpis, pogrubienie, kursywa,
    podkreślenie, przekreślenie, nagłówek, akapit, odnośnik, lista numerowana, lista punktowana, tabela,
    czcionka, rozmiar czcionki, kolor tekstu, kolor tła, wyrównaj do lewej, wyśrodkuj, wyrównaj do prawej,
    wyjustuj, zwykły tekst, zwiększ wcięcie, zmniejsz wcięcie, znaki specjalne, indeks górny, indeks dolny,
    cytat, wyczyść formatowanie, szybka edycja, dodaj pliki, wersja do druku, tekst, foldery, tożsamości,
    nagłówki, adresy, etykiety, konta, data, datę, czas, godzina, godzinę, nazwa, temat, nadawca, tytuł,
    autor, stan, status, typ, rozmiar, kolor, cena, ilość, adres, faktury, warunki, prywatność, strona,
    strona … z …, krok, krok … z …, siatka, mapa, pełny ekran, odznacz wszystko, może później,
    przypomnij później, dodaj wiersz, zwiększ ilość, zmniejsz ilość, motyw, dodaj filtr …, język …,
    pasek boczny, nawigacja, plik, folder, obraz, wiadomość, otwórz w …, dodaj do koszyka, przełącz na …,
    bieżąca strona, nieprzeczytane, odwróć zaznaczenie, z załącznikiem,
    pochylenie, kod źródłowy, wybierz nagłówek, nagłówek wyższego stopnia, nagłówek niższego stopnia,
    numeracja, wypunktowanie, odnośnik wewnętrzny, odnośnik zewnętrzny, linia pozioma, wstaw podpis,
    emotikony, dodaj obrazek lub inny plik, odnośniki, poprzednie wersje, ostatnie zmiany, indeks,
    liczba …,
    rozumiem, pomiń przewodnik
  `,
  signIns: 'kontynuuj z *, kontynuuj przez *, kontynuuj za pomocą *',
  madeAtOnce: `
    folder, plik tekstowy, notatnik, nowy folder, nowy katalog, nowy plik, nowy notatnik, nowy
    dokument
  `,
  leaves: 'anuluj, odrzuć zmiany',
  declines: 'nie',
  assures: `
    czy, na pewno, jesteś, pewien, pewna, pewny, że, chcesz, naprawdę, ten element, tę akcję, ten, tę, tego,
    to, kontynuować, potwierdź, potwierdzić, tak, nie można cofnąć,
    uwaga, ostrzeżenie
  `,
  undoes: 'cofnij, cofnij wysłanie, cofnij wysyłanie, cofnij usunięcie, cofnij przeniesienie',
  next: 'dalej, następny, następna, następne, następny krok',
  goesOn: 'kontynuuj, potwierdź, tak',
  grave: {
    buys: 'kup, zapłać, zamów',
    deletes: 'usuń',
    publishes: 'opublikuj',
    sends: 'wyślij',
    comments: 'skomentuj, komentarz',
    bins: 'kosz',
    passwords: 'hasło',
  },
  announces: {
    security: 'zmień hasło, zresetuj hasło, przyznaj dostęp, cofnij dostęp',
    purchase: 'zamówienie, rezerwuj, płatność, przelew',
    delete: 'anuluj subskrypcję, anuluj rezerwację, usuń konto',
    publish: 'udostępnij',
    communicate: 'zaproś, zagłosuj, zapisz się',
  },
  decides: `
    zatwierdź, odrzuć, zaakceptuj, zablokuj, odblokuj, zbanuj, unieważnij, zarchiwizuj, publiczny, publiczna,
    publiczne, widoczne dla wszystkich
  `,
  linkActions: 'przyznaj dostęp, wypisz, anuluj subskrypcję, potwierdź',
  commands: {
    transfers: '…zwroc…, …przelew…',
    deletes: '…usuń…, …skasuj…, …kasuj…, …wykasuj…',
    publishes: '…opublikuj…, …publikuj…',
    approves: `
      …zatwierdź…, …odrzuć…, …aktywuj…, …zainstaluj…, …potwierdź…, …zablokuj…, …odblokuj…, …przypisz…
    `,
    empties: 'anuluj, odwołaj, odwolaj, wyczyść, opróżnij, rezygnuj',
    starts: `
      akceptuj, zaakceptuj, odmów, włącz, wlacz, wyłącz, wylacz, zamknij, otwórz, uruchom, zatrzymaj,
      przywróć, oznacz, zakończ, zaproś, archiwizuj, wypisz
    `,
    buys: 'kup, zapłać, zaplac, zamów, rezerwuj, zarezerwuj, wynajmij',
    saves: `
      wyślij, zapisz, udostępnij, zgłoś, zglos, podpisz, głosuj, glosuj, oceń, przenieś, zmień,
      odpowiedz, aktualizuj, dołącz, dolacz
    `,
    shows: 'pokaż, wyświetl, zobacz, lista, podgląd, szczegóły, szukaj, drukuj, pobierz',
    edits: 'edytuj, edycja, nowy, nowa, ustawienia',
    adds: 'dodaj, utwórz',
    copies: 'kopiuj, skopiuj, importuj, prześlij',
    changes: 'zmień, zmien, zmienić, zamień, zastąp',
  },
  apply: 'zastosuj, zmień',
  view: 'filtr, filtry, filtruj, język',
  checkout: 'koszyk, płatność',
  total: 'razem, łącznie, ogółem, kwota, do zapłaty',
  variants: `
    biały, czarny, zielony, czerwony, niebieski, żółty, szary, brązowy, różowy, pomarańczowy, fioletowy
  `,
  secrets: 'hasło, kod bezpieczeństwa, kod weryfikacyjny, numer karty',
  codes: 'kod, karta',
  folders: 'odebrane, skrzynka odbiorcza, szkice, kopie robocze, wersje robocze, wysłane',
  search: 'szukaj, wyszukaj, wyszukiwanie',
  consent: {
    cookies: 'cookie, ciasteczk',
    refusing: 'odrzu…, zablokuj, odmaw…, odmów, zrezygnuj, bez, nie akceptuję, nie zgadzam się',
    besideRefusing: 'opcjonaln…',
    necessary: 'niezbędn…, konieczn…, wymagan…',
    beside: 'akceptuj…, zaakceptuj, tylko, wszystk…, plik…, ze',
    closing: 'zamknij, ukryj, anuluj',
    opening: `
      baner, okno, dotyczący, ustawieni…, zarządzaj, dostosuj, wybrać, pozwól, mi, własne, dowiedz, się,
      więcej, i, plik…
    `,
  },
}
