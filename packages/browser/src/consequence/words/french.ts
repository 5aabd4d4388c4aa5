import type { LanguageWords } from './LanguageWords.ts'

export const FRENCH: LanguageWords = {
  locale: 'fr',
  joints: 'et, ou, puis',
  harmless: `
    autre, autres, relever le courrier, relever,
    actions, agenda, contacts, fichiers, images, pièces jointes, boîte de réception, brouillons, envoyés,
    jour, semaine, mois, année, liste, langue, langues, description, commentaires, commandes, clients,
    utilisateurs, statistiques, rapports, source, transactions, à propos, contact, tout afficher,
    historique …, s’identifier, tout marquer comme lu, vue …, accéder …, fermer, revenir …,
    précédent, précédente, aller …, menu, aide, info, informations, accueil, aperçu …, plus, plus de …, tout,
    tous, aujourd'hui, paramètres, préférences, options …, détails …, profil, tableau de bord, notifications,
    messages, produits, catégories, groupes, panier, afficher …, montrer …, voir …, masquer …, cacher …,
    ouvrir *, lire …, consulter …, parcourir …, prévisualiser …, prévisualisation, visualiser …, explorer …,
    en savoir plus, rechercher …, recherche …, chercher …, trouver …, filtrer …, filtre, filtres,
    appliquer les filtres, trier …, tri …, sélectionner …, sélectionnez …, sélection …, choisir …,
    choisissez …, basculer *, réduire …, développer …, agrandir …, zoom …, charger plus …, charger la suite,
    rafraîchir *, comparer …, éditer …, personnaliser …, gérer …, rédiger …, écrire …, nouveau …,
    nouvelle …, nouvel …, rétablir, copier …, coller …, insérer …, joindre …, traduire …,
    enregistrer le brouillon, enregistrer brouillon, imprimer …, télécharger, télécharger le …, exporter …,
    plein écran, ajouter au *, ajouter à la liste …, mettre à jour le panier, ajouter … panier, appliquer le coupon,
    ajouter une adresse, ajouter une image, ajouter une ligne, ajouter une condition, connexion,
    connectez-vous …, déconnexion, se déconnecter, fermer la fenêtre, marquer comme lu, marquer comme non lu,
    marquer … lu, marquer … lus, marquer … non lu, marquer … non lus, retour, retour à …, retour au …,
    retour aux …, page suivante, page précédente, retourner à …, tout sélectionner, continuer vos achats,
    actualiser, mois suivant, semaine suivante, non merci, tout refuser, afficher le mot de passe,
    en lire plus, étendre, plus d'info, effacer la sélection, recharger, replier, réinitialiser la recherche,
    ajouter des destinataires, tout voir, ajouter cc, ajouter cci, ajouter des pièces jointes,
    ajouter un contact, changer de langue, vérifier la disponibilité, vérifier l'orthographe,
    enregistrer comme brouillon, effacer tous les filtres, passer, tout développer, tout réduire, citer,
    fermer cette fenêtre, actualisation, fermer le dialogue, fermer la boîte de dialogue, fermer le menu,
    fermer le panneau, fermer l'aperçu, fermer la recherche, fermer le message, par page, éléments par page,
    lignes par page, résultats par page, étape précédente, premier, première, dernier, dernière,
    première page, dernière page, table des matières, sommaire, signature, gras, italique, souligné,
    souligner, barré, titre, paragraphe, lien, liste numérotée, liste à puces, tableau, police,
    taille de police, couleur du texte, couleur de fond, aligner à gauche, centrer, aligner à droite,
    justifier, texte brut, augmenter le retrait, diminuer le retrait, caractères spéciaux, exposant, indice,
    citation, modification rapide, ajouter des fichiers, version imprimable,
    visuel, texte, dossiers, identités, en-têtes, adresses, étiquettes, comptes, date, heure, l'heure, nom,
    objet, sujet, expéditeur, auteur, statut, état, type, taille, couleur, prix, quantité, adresse, factures,
    conditions, confidentialité, page, page … sur …, étape, étape … sur …, grille, vue en grille, carte, plan,
    tout désélectionner, plus tard, me le rappeler plus tard, augmenter la quantité, diminuer la quantité,
    thème, ajouter un filtre …, langue …, barre latérale, navigation, fichier, dossier, image, message,
    ouvrir dans …, basculer vers l'éditeur …, liste de souhaits, favoris, se connecter, se connecter avec …,
    se connecter à …,
    page courante, page actuelle, non lu, non lus, inverser, inverser la sélection, avec pièce jointe,
    soulignage, sélectionner la ligne de titre, titre de niveau supérieur, titre de niveau inférieur, liste
    à puce, lien interne, lien externe, ligne horizontale, insérer une signature, émoticones, ajouter des
    images ou autres fichiers, liens de retour, anciennes révisions, derniers changements, plan du site,
    nombre de …, nombre d’…, valeur moyenne …,
    compris, j'ai compris, passer la visite
  `,
  signIns: 'continuer avec *',
  madeAtOnce: `
    dossier, répertoire, fichier texte, carnet, nouveau dossier, nouveau répertoire, nouveau fichier,
    nouveau carnet, nouveau document
  `,
  leaves: 'annuler, annuler les modifications, abandonner les modifications',
  declines: 'non',
  assures: `
    êtes, es, vous, tu, sûr, sûre, certain, certaine, de, vouloir, voulez, veux, vraiment, cet élément,
    cette action, ce, ces, cet, cette, ceci, cela, le, la, l, continuer, veuillez, confirmer, confirmez,
    oui, est, irréversible, ne peut pas être annulée, faut, il, exécuter la requête suivante, pour, mme,
    monsieur, madame,
    attention, avertissement
  `,
  undoes:
    "annuler, annuler l'envoi, annuler la suppression, annuler l'archivage, annuler le déplacement, défaire",
  next: 'suivant, suivante, prochain, étape suivante',
  goesOn: 'continuer, confirmer, valider, oui',
  grave: {
    buys: 'acheter, payer, commander',
    deletes: 'supprimer',
    publishes: 'publier',
    sends: 'envoyer',
    bins: 'corbeille',
    passwords: 'mot de passe',
  },
  announces: {
    security: `
      changer le mot de passe, réinitialiser le mot de passe, accorder l'accès, révoquer l'accès
    `,
    purchase: `
      passer la commande, passer commande, valider la commande, confirmer la commande, finaliser la commande,
      créer une commande, réserver, virement, paiement
    `,
    delete: 'retirer, résilier',
    publish: 'partager',
    communicate: 'soumettre, inviter, voter',
  },
  decides: `
    approuver, rejeter, refuser, accepter, bloquer, débloquer, bannir, verrouiller, révoquer, transférer,
    archiver, public, publique, visible par tous
  `,
  linkActions: "accorder l'accès, retirer, se désabonner, se désinscrire, désinscription, confirmer",
  commands: {
    transfers: '…rembours…',
    deletes: '…supprim…, …effacer…, …retirer…, …résili…',
    publishes: '…publier…',
    approves: '…approuver…, …valider…, …activer…, …refuser…, …bloquer…, …verrouiller…, …attribuer…',
    empties: 'suppr, enlever, annuler, annule, vider, corbeille, désinscrire',
    starts: `
      accepter, accepte, rejeter, fermer, cloturer, rouvrir, lancer, démarrer, arrêter, relancer,
      restaurer, rétablir, réinitialiser, marquer, archiver, terminer, inviter
    `,
    buys: 'acheter, payer, commander, réserver, louer, virer, donner',
    saves: `
      envoyer, enregistrer, sauver, sauvegarder, partager, inscrire, soumettre, signer, voter, noter,
      déplacer, changer, répondre, demander
    `,
    shows: `
      voir, afficher, affichage, liste, consulter, recherche, rechercher, imprimer, télécharger, aperçu
    `,
    edits: 'modifier, éditer, nouveau, nouvelle, paramètres',
    adds: 'ajouter, créer',
    copies: 'copier, copiez, importer, téléverser',
    changes: 'changer, changez, renommer, remplacer',
  },
  apply: 'appliquer, changer',
  view: 'filtre, filtres, filtrer, langue',
  checkout: 'caisse, panier, paiement',
  total: 'total, montant, somme, à payer',
  variants: 'blanc, noir, vert, rouge, bleu, jaune, gris, marron, rose, violet',
  secrets: 'mot de passe, code de sécurité, code de vérification, numéro de carte',
  codes: 'carte, code',
  folders: 'boîte de réception, brouillons, envoyés, messages envoyés',
  search: 'recherche, rechercher',
  consent: {
    cookies: 'cookie',
    refusing: 'refus…, rejet…, interdi…, sans, ne pas accepter',
    besideRefusing: 'non, optionnel…',
    necessary: 'nécessaire…, essentiel…, technique…, fonctionnel…',
    beside: `
      accepter, autoriser, utiliser, uniquement, seulement, que, tout, tous, les, le, je, techniquement,
      strictement, continuer, j, n
    `,
    closing: 'fermer, masquer, annuler',
    opening: `
      des, bandeau, modale, fenêtre, personnali…, configur…, paramètres, préférences, paramétrer, gérer,
      modifier, choisir, laissez, moi, mes, vos, en, savoir, plus, et, les, afficher, détails
    `,
  },
}
