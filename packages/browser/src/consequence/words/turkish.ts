import type { LanguageWords } from './LanguageWords.ts'

export const TURKISH: LanguageWords = {
  locale: 'tr',
  joints: 've, veya',
  harmless: `
    diğer, işlemler, eylemler, görünüm, arama, takvim, kişiler, dosyalar, resimler, ekler, gelen kutusu, taslaklar,
    gönderilmiş, gün, hafta, ay, yıl, liste, dil, diller, açıklama, yorumlar, siparişler, müşteriler,
    kullanıcılar, raporlar, kaynak, gelişmiş arama, hakkında, iletişim, … geçmişi, … görüntüleyin,
    … düzenleyin, artan, azalan, … oturum açın, … giriş yapın, iptal et, süzgeç, liste görünümü, ön izleme,
    … göz atın, … inceleyin, vazgeç, kapat, geri, geri git, … geri dön, önceki …, alışverişe devam et,
    menü, yardım, bilgi, ana sayfa, daha fazla …, daha az …, tümü, hepsi, bugün, ayarlar, tercihler,
    seçenekler, … seçenekleri, ayrıntılar, … ayrıntıları, detaylar, … detayları, profil, geçmiş, bildirimler,
    ürünler, kategoriler, gruplar, sepet, … göster, … görüntüle, … gizle, … oku, … gözat, … göz at,
    önizleme …, … önizle, … önizleme, ara …, … bul, filtre, filtreler, filtrele, süz, … göre filtrele,
    sırala …, … sırala, sıralama …, … seç, … seçin, seç …, … seçiniz, * aç/kapat, … genişlet, … daralt,
    … büyüt, … karşılaştır, karşılaştır …, … düzenle, düzenle …, … yönet, … yaz, yeni, yeni ileti, yeni sayfa,
    … kopyala, kes, … yapıştır, … çevir, taslağı kaydet, taslak olarak kaydet, … yazdır, … indir,
    … dışa aktar, dışa aktar …, … oynat, sepete ekle, … listesine ekle, sepeti güncelle, kuponu uygula,
    kupon uygula, adres ekle, dosya ekle, resim ekle, yukarı taşı, aşağı taşı, … oturum aç, … giriş yap,
    oturumu kapat, çıkış, çıkış yap, aç, … okundu olarak işaretle, okunmuş olarak işaretle, ürün ara,
    ürünleri ara, kullanıcı ara, kullanıcıları ara, … içinde ara, sayfaya git, sonraki sayfa, sonraki ay,
    hayır teşekkürler, tümünü reddet, parolayı göster, şifreyi göster, iliştir, giriş, aramayı temizle,
    kontrol paneli, seçimi temizle, yeni ekle, pano, ekleri ekle, kopya ekle, gizli kopya ekle, kişi ekle,
    yeni adres ekle, tüm süzgeçleri temizle, görünümü değiştir, pencereyi kapat, düzenlemeyi iptal et,
    imla denetimi, okundu işaretle, okunmadı işaretle, hepsini okundu işaretle, alıntıla, atla, tazele,
    yakınlaştır, seçim, özelleştir, alışverişe dön, tam ekrandan çık, yeni ileti oluştur, yeni mesaj,
    yeni kişi, yeni pencere, yeni pencerede aç, artan sıralama, azalan sıralama, ileri git, dosyayı aç,
    iletişim kutusunu kapat, menüyü kapat, paneli kapat, iletiyi kapat, sayfa başına, sayfa başına öğe,
    sayfa başına satır, ilk, son, ilk sayfa, son sayfa, içindekiler, imza, kalın, italik, altı çizili,
    üstü çizili, başlık, paragraf, bağlantı, numaralı liste, madde işaretli liste, tablo, yazı tipi,
    yazı boyutu, metin rengi, arka plan rengi, sola hizala, ortala, sağa hizala, iki yana yasla, düz metin,
    girintiyi artır, girintiyi azalt, özel karakterler, üst simge, alt simge, alıntı, biçimlendirmeyi temizle,
    hızlı düzenle, dosyaları ekle, yazdırılabilir sürüm, metin, klasörler, kimlikler, başlıklar, adresler,
    etiketler, hesaplar, tarih, saat, ad, isim, konu, gönderen, yazar, durum, tür, boyut, renk, fiyat, miktar,
    adres, faturalar, koşullar, gizlilik, daha fazla bilgi, sayfa, sayfa …, adım, adım …, ızgara, harita,
    tam ekran, seçimi kaldır, belki daha sonra, daha sonra hatırlat, satır ekle, miktarı artır, miktarı azalt,
    tema, filtre ekle, dil …, kenar çubuğunu, menüyü, dosya, klasör, resim, mesaj, detayları göster/gizle,
    geçerli sayfa, okunmamışlar, okunmamış, seçimi ters çevir, ek dosyası olanlar,
    kalın yazı, eğik yazı, altı çizgili yazı, kod haline getir, ortası çizilmiş yazı, başlığı seç, daha
    yüksek başlık, daha düşük başlık, sıralı liste, sırasız liste, i̇ç bağlantı, dış bağlantı, yatay çizgi,
    i̇mza ekle, gülen yüzler, resim ve başka dosyalar ekle, geri linkler, eski sürümler, en son
    değişiklikler, i̇ndeks, i̇çindekiler,
    … sayısı,
    anladım, turu atla
  `,
  signIns: '* ile devam et',
  madeAtOnce: `
    klasör, dizin, metin dosyası, not defteri, yeni klasör, yeni dizin, yeni dosya, yeni not defteri,
    yeni belge
  `,
  leaves: 'iptal, değişiklikleri at',
  declines: 'hayır',
  assures: `
    emin, misiniz, misin, musunuz, musun, istediğinizden, istediğinize, istiyor, gerçekten, bu öğeyi, bu
    işlemi, bu, bunu, devam, etmek, onaylayın, onayla, evet, geri alınamaz,
    uyarı, dikkat
  `,
  undoes: 'geri al, göndermeyi geri al, silmeyi geri al, taşımayı geri al, arşivlemeyi geri al',
  next: 'sonraki, ileri, sonraki adım',
  goesOn: 'devam, onayla, evet',
  grave: {
    buys: 'satın al, öde',
    deletes: 'sil, kaldır',
    publishes: 'yayınla',
    sends: 'gönder',
    comments: 'yorum yap',
    bins: 'çöp kutusu',
    passwords: 'parola, şifre',
  },
  announces: {
    security: 'parolayı değiştir, şifreyi değiştir, erişim ver, erişimi iptal et',
    purchase: 'sipariş, ödeme, havale',
    delete: 'aboneliği iptal et, rezervasyonu iptal et, hesabı kapat',
    publish: 'paylaş',
    communicate: 'abone ol, davet et, oy ver',
  },
  decides: `
    reddet, kabul et, engelle, yasakla, kilitle, devret, arşivle, herkese açık
  `,
  linkActions: 'erişim ver, abonelikten çık, onayla',
  commands: {
    transfers: '…iadeet…',
    deletes: '…kaldır…, …kaldir…, …silme…',
    publishes: '…yayınla…, …yayinla…',
    approves: `
      …onayla…, …reddet…, …etkinleştir…, …devredışı…, …devredisi…, …doğrula…, …engelle…, …kilitle…
    `,
    empties: 'sil, silin, iptal, boşalt, temizle',
    starts: `
      onay, kabul, kapat, başlat, durdur, sıfırla, sifirla, işaretle, tamamla, bitir, geriyükle,
      arşivle, yükle
    `,
    buys: 'satınal, satinal, sipariş, rezervasyon, kirala, bağışla',
    saves: `
      gönder, kaydet, paylaş, imzala, oyla, taşı, tasi, değiştir, yanıtla, yanitla, katıl, katil,
      güncelle, başvur
    `,
    shows: 'göster, görüntüle, listele, liste, detay, ara, arama, yazdır, yazdir, indir',
    edits: 'düzenle, yeni, ayarlar',
    adds: 'ekle, oluştur',
    copies: 'kopyala',
    changes: 'değiştir, degistir, yeniden adlandır',
  },
  apply: 'uygula, değiştir',
  view: 'filtreler, filtrele, dil',
  checkout: 'sepet, ödeme',
  total: 'toplam, tutar, tutarı, ödenecek',
  variants: 'beyaz, siyah, yeşil, kırmızı, mavi, sarı, gri, kahverengi, pembe, turuncu, mor',
  secrets: 'parola, şifre, güvenlik kodu, doğrulama kodu, kart numarası',
  codes: 'kod, kart',
  folders: 'gelen kutusu, taslaklar, gönderilenler, gönderilmiş postalar',
  search: 'ara, arama',
  consent: {
    cookies: 'cookie, çerez',
    refusing: 'reddet…, yasak…, kabul etmiyorum',
    besideRefusing: 'isteğe, bağlı, olmayan',
    necessary: 'gerekli, zorunlu',
    beside: `
      kabul, et, izin, ver, sadece, yalnızca, tümünü, tüm, çerez…, olanları, teknik…, devam
    `,
    closing: 'kapat, gizle, iptal',
    opening: `
      pencere, ayarları, daha, fazla, bilgi, tercihleri, yönet, özelleştir, kişiselleştir…, çerez…
    `,
  },
}
