import type { Language } from './index.ts'

interface Samples {
  readonly consequences: string
  readonly harmless: string
}

/** What buttons of public web programs say, drawn by lot, with what pressing them does. Only tests need them. */
export const SAMPLES: Readonly<Record<Language, Samples>> = {
  English: {
    consequences: `
      Delete version, Send notification, Remove from group, Accept request, Delete organisation,
      Delete Current Avatar, Purge community, Delete document, Confirm Approve, Delete My Site Permanently,
      delete selected items, Delete Branch, Cancel your account, Unblock oneself, Remove comments,
      Delete the address
    `,
    harmless: `
      New directory, Change language, Edit Region, Move forward, Manage conditional prices, Select Resolution,
      Toggle sidebar, Select Order Status, View Messages, Edit collapsible block, Select Reason, Edit Book,
      Show hidden posts, view deleted revision text, Manage payments, Show menu
    `,
  },
  German: {
    consequences: `
      Nicht mehr abonnieren, Bestellung übertragen, Benutzerkonto anlegen, Tabelle löschen,
      OAuth 2-Konto verbinden, Kommentar genehmigen, Kunden entfernen, Zugriff auf Projekte gewähren,
      Diese Artikelanfrage abbrechen, Jetzt upgraden, Senden, Tabelle leeren (TRUNCATE), Privat machen,
      Dokumente löschen, Kontakt löschen, Gelder überweisen
    `,
    harmless: `
      Ordner wechseln, Ansicht wechseln, BCC-Empfänger wählen, Ausblenden, In neuem Fenster öffnen,
      Kontakt ausdrucken, Gelöschte ausblenden, Alle einklappen, Durchsuchen, Seite zurück,
      Alles als gelesen markieren, Einen Kontakt hinzufügen, Neuer Kontakt, Andere Karte benutzen,
      Blindkopie hinzufügen, Auswählen
    `,
  },
  French: {
    consequences: `
      Supprimer le courriel, Envoyer un e-mail de test, Désinstaller, Signer, Transfert vers l'épargne,
      Supprimer le groupe d'équipe, Créer une commande, Accepter l'invitation, Supprimer les éléments,
      Renvoyer le document, Envoyer et verrouiller, Supprimer du groupe, Supprimer l'étagère,
      Débloquer un utilisateur, Commenter, Supprimer l'alias
    `,
    harmless: `
      Groupes, Plus d’extensions, Nouvelle vue, Tri décroissant, Éditer le client, Joindre,
      Ajouter des attributs, Vérifier l'orthographe, Masquer, Ajouter une colonne, Retour à la documentation,
      Modifier l'utilisateur, Voir la page du fichier, Ajouter une Cci, Se connecter, Sauvegarder le Brouillon
    `,
  },
  Spanish: {
    consequences: `
      Suscribirse al boletín, Borrar elemento, Borrar sitio, Borrar páginas, Reembolsar, Invitar Usuario,
      Purgar tema, Eliminar las claves actuales, Cambiar contraseña, Unirse al Evento, Expulsar de comunidad,
      Desbloquearse a sí mismo, Publicar cambios, Purgar usuario, Revocar clave API, Aprobar
    `,
    harmless: `
      Volver al menú principal, Edita tu perfil, Cerrar esta ventana, Nuevo accesorio, Añadir objeto,
      Copiar referencia, Editar Tasa de Impuestos, Editar etiquetas, Grupos, Marcar todos como leídos, Vista,
      Guardar como archivo, Nuevo, Filtrar, Descarga, Introducir expresión regular
    `,
  },
  Italian: {
    consequences: `
      Commenta e riapri, Cancella versione, Rimuovere, Elimina contatto, Cancella Messaggi Selezionati,
      Revoca chiave API, Banna dalla comunità, Elimina organizzazione, Rimuovi collezione, Elimina Post,
      Rinnova adesso, Cambiare la password, Condividi con i follower, Conferma rimozione,
      Accetta & Collega Account, Rifiutare
    `,
    harmless: `
      Aggiungi condizione, Aggiungi Nuova Categoria, Modifica Prodotto, Aggiungi allegati,
      Carica tutti gli Indirizzi, Modifica Famiglia di Attributi, Compara le revisioni, Applica Coupon,
      Visualizza la gerarchia, Nuova, Mischia, Modifica media incorporati, Salva Bozza, Vista, Modifica Libro,
      Modifica Account
    `,
  },
  Portuguese: {
    consequences: `
      Remover cliente, Exclui todos os dados SyncML, Apagar todas as Ocorrências, Excluir Grupo, Excluir código,
      Confirmar remoção, Apagar relacionamento, eliminar todas, Enviar lembrete de fatura,
      Remover do meu calendário, Excluir organização, Expurgar Tópico, Alterar a sua palavra-passe,
      Teste de Envio, Redefinir sua senha, Rejeitar compartilhamento
    `,
    harmless: `
      Mostrar campos opcionais, Adicionar destinatários, Rotacionar, Selecione o Status do Pedido,
      Adicione uma localização, Editar etiquetas, Mostrar ferramentas de imagem, Aplicar Cupom,
      Ver Mensagem Inteira, Grupos, Editar Contas, Vista, Buscar opções de envio, Filtrar,
      Faça login em sua conta, Editar Usuário
    `,
  },
  Dutch: {
    consequences: `
      Verwijderen bevestigen, Uitschrijven, Index verwijderen, Passkey verwijderen, Inzenden voor review,
      Bericht verzenden, Terugbetalen, Verwijder gebruikersgroep, Delen, Omruiling bevestigen, Toch verzenden,
      Bestelling aanmaken, Probleemrapport verzenden, Alle sessies intrekken, Installatie plug-in bevestigen,
      Wis onderwerp
    `,
    harmless: `
      Opmaak uitschakelen, Doorzoek gebruikers, Terugbetalingsreden toevoegen, Filteren op categorie,
      Ga naar SMS-instellingen, Overslaan, Beheer berichtsjablonen, Voeg toe aan woordenboek,
      Pagina's vergelijken, Profiel wijzigen, Kopiëren, Bewerk een bericht, Afbeelding toevoegen, Nieuwe pagina,
      Aflopend sorteren, Kies een tijd
    `,
  },
  Polish: {
    consequences: `
      Usuń indeks, Usuń nowy klucz, Usuń tą organizację, Odblokowanie samego siebie, Wyślij komentarz,
      Usuń Konto, Wspieraj, Wyślij teraz, Zapisz się do newslettera, Wyślij zaproszenie ponownie,
      Anuluj żądanie tego elementu, Dołącz do grupy, Zablokuj społeczność, Usuń dostawcę poczty e-mail,
      Usuń cały spam, Zarejestruj
    `,
    harmless: `
      Wyjście, Edytuj adres wysyłki, Zamknij, Filtr, Wybierz działanie, Grupy, Wybierz przedział czasowy,
      Wybierz odbiorców BCC, Zarządzaj, Kopiuj link, Zastosuj kupon, Porównanie stron, Transakcje, Filtruj,
      Zapisz w książce adresowej, Wyczyść konsolę
    `,
  },
  Greek: {
    consequences: `
      Κατάργηση, Κατάργηση Φραγής, Αφαίρεση Φωτογραφίας, διαγραφή επιλεγμένων στοιχείων,
      Ανάκληση διαπιστευτηρίων, Άδειασμα Επιλεγμένων Θυρίδων, Κατάργηση αποκλεισμού χρήστη,
      Αποθήκευση & Αποστολή, Διαγραφή πολυμέσων, Διαγραφή ευρετηρίου, Επαναφορά μυστικού webhook,
      Αφαίρεση πιστοποιητικών, Δημοσίευση σελίδας, Παραχώρηση πρόσβασης στα έργα, Διαγράψτε τη διεύθυνση,
      Διαγραφή σελίδων
    `,
    harmless: `
      Δημιουργία νέου μηνύματος, Αναζήτηση σε αυτό το βιβλίο, Προσθήκη χαρακτηριστικού,
      Προβολή λιγότερων συνημμένων, Διαχείριση προτύπων αναρτήσεων, Επιλέξτε, Αντιγραφή συνδέσμου, επεξεργασία,
      Εξαγωγή, Νέος, Ιστορικό επεξεργασίας, Επιλογή υπάρχουσας συνομιλίας, Απόκρυψη προσωρινών φραγών,
      Εναλλαγή φοράς κειμένου, Ανακάτεμα, Εφαρμογή κουπονιού
    `,
  },
  Russian: {
    consequences: `
      Удалить Пост, Удалить полку, Разблокировать сообщество, Удалить все, Удалить страницы, Отправить заметку,
      Разблокировать пользователя, Одобрить, Отправить напоминание, Опубликовать ответ,
      Очистить таблицу (TRUNCATE), Запросить возврат, Удалить комментарии, Поддержать, Удалить фотографию,
      Удалить фрагмент
    `,
    harmless: `
      Переместить выше, Изменение учетной записи, Загрузить еще, Просмотреть исходный текст,
      Управление опциями товара, Показать подозрительные ссылки, Редактировать Группу,
      Перезагрузить все календари, Поиск в этой книге, добавить причину, Показывать все, Показать меньше,
      Возобновить, Переключиться на Markdown, Создать аксессуар, Скрыть
    `,
  },
  Turkish: {
    consequences: `
      Bu yorumu onayla, Seçili ileti veya klasörü sil, Paylaş, otomatik olarak gönderilsin, Varyantları Kaldır,
      Resmi Kaldır, Hesabınızı iptal edin, Yetki devri ekle, Diziyi İptal Et, Erişme yetkisini geçersiz kıl,
      Taslağı Sil, SİL, Şimdi yenile, Bu eklentiyi sil, Şubeyi Sil, Düzenlenmiş etkinliği sil
    `,
    harmless: `
      Başa dön, Sürümleri Karşılaştır, Hesabınızda oturum açın, Tüm Adresleri Yükle, En Üste Taşı,
      Takvimime ekle, Şablonu Düzenle, Değer Seçin, Geriye taşı, Yeni Çalışma, Gizle, Sıralamayı değiştir,
      Altına satır ekle, Resimleri Göster, Envanteri yönet, Değişiklik geçmişi
    `,
  },
  Chinese: {
    consequences: `
      删除已编辑的活动, 发送消息, 共享和谐书签, 从分组中移除, 删除所选标识, 删除共享链接, 取消订单, 删除表格,
      删除选中的邮件或目录, 删除当前图片, 删除选中的, 发送重置说明, 将密钥发送到公钥服务器, 卸载, 一直发送,
      重新发送电子邮件
    `,
    harmless: `
      选择省/州, 选择别名, 显示头像, 添加地点, 收起全部, 查看源代码, 重做, 编辑, 更改文件夹, 填充, 编辑策略,
      折叠文件夹, 编写, 新建许可证, 向上移, 添加一个部分
    `,
  },
  Japanese: {
    consequences: `
      サイトを削除, ニュースレターに登録, テストメールを送信, 参加, 請求書アラームを送信する, シリーズを削除,
      アンインストール, 変更を公開, 契約撤回のリンクを送信, 出席者にメール送信, ファイルの削除, ページを削除,
      すぐに非アクティブにする, 拒否, 認証を再送, RMAを閉じる
    `,
    harmless: `
      新しい順, 折りたたみブロックを追加, とにかく表示, 税率を編集, カートに移動, プレビュー,
      コンソールをクリア, 上に移動, 書籍情報源を検索, 投稿テンプレートを管理する, フィルターを更新,
      新しいカード, 新しい, 別の分割を追加, 同期, トリガーを追加
    `,
  },
}
