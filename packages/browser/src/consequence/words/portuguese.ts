import type { LanguageWords } from './LanguageWords.ts'

export const PORTUGUESE: LanguageWords = {
  locale: 'pt',
  joints: 'e, depois',
  harmless: `
    inserir link, inserir imagem, inserir tabela, inserir linha …, inserir coluna …, inserir bloco …, inserir código …,
    outro, outros, outras, ações, pesquisa, busca, calendário, contatos, arquivos, imagens, anexos,
    caixa de entrada, rascunhos, dia,
    semana, mês, ano, lista, idioma, idiomas, descrição, comentários, pedidos, clientes, usuários,
    utilizadores, relatórios, fonte, pesquisa avançada, sobre, contato, histórico …, ascendente, descendente,
    visualização …, retroceder, fechar, anterior, ir para …, continuar comprando, leia mais, menu,
    ajuda, informações, início, mais …, tudo, todos, hoje, configurações, definições, preferências, opções …,
    detalhes …, perfil, painel, notificações, mensagens, produtos, categorias, grupos, carrinho, mostrar …,
    exibir …, ver …, visualizar …, ocultar …, esconder …, abrir *, ler …, explorar …, navegar …,
    pré-visualizar …, pré-visualização …, antevisão, pesquisar …, buscar …, procurar …, encontrar …,
    filtrar …, filtro, filtros, aplicar filtros, ordenar …, selecionar …, selecione …, seleccionar …,
    escolher …, escolha …, alternar *, expandir …, recolher …, carregar mais …, recarregar *,
    verificar ortografia, comparar …, editar …, personalizar …, gerenciar …, gerir …, compor …,
    escrever …, novo …, nova …, desfazer, refazer, copiar …, colar …, anexar …, traduzir …,
    salvar rascunho, guardar rascunho, salvar como rascunho, imprimir …, baixar …, descarregar …, download …,
    exportar …, adicionar ao *, adicionar à *, atualizar carrinho, adicione … carrinho, aplicar cupom, adicionar endereço,
    adicionar imagem, adicionar coluna, adicionar condição, mover para cima, mover para baixo,
    mover para a esquerda, mover para a direita, entrar, login, sair, marcar … lido, marcar … lidas,
    marcar como lido, página anterior, próxima página, voltar, voltar para …, voltar ao …, voltar à …,
    seleção, próximo mês, próxima semana, não obrigado, rejeitar tudo, continuar a comprar, mostrar senha,
    mostrar palavra-passe, reproduzir, iniciar sessão, marcar como lida, limpar pesquisa, limpar seleção,
    pular, terminar sessão, painel principal, painel de controle, informação, adicionar novo,
    adicionar anexos, adicionar cc, adicionar bcc, adicionar um contato, adicionar destinatários,
    adicionar novo endereço, limpar todos os filtros, cancelar edição, fechar esta janela,
    verificar disponibilidade, marcar como não lida, citar, saltar, criar nova mensagem, ordenação,
    aplicar cupão, alterar pasta, fechar janela, fechar diálogo, fechar caixa de diálogo, fechar menu,
    fechar painel, fechar mensagem, por página, itens por página, linhas por página, resultados por página,
    primeiro, primeira, último, última, primeira página, última página, sumário, negrito, itálico, sublinhado,
    tachado, riscado, título, parágrafo, link, ligação, lista numerada, lista com marcadores, tabela,
    tamanho da fonte, cor do texto, cor de fundo, alinhar à esquerda, centralizar, centrar, alinhar à direita,
    justificar, texto simples, aumentar recuo, diminuir recuo, caracteres especiais, sobrescrito, subscrito,
    citação, limpar formatação, edição rápida, adicionar arquivos, adicionar ficheiros, versão para impressão,
    visual, texto, pastas, identidades, cabeçalhos, endereços, etiquetas, marcadores, contas, data, hora,
    nome, assunto, remetente, autor, estado, status, tipo, tamanho, cor, preço, quantidade, endereço, faturas,
    condições, privacidade, colar, saiba mais, saber mais, página, página … de …, passo, passo … de …,
    etapa … de …, grade, grelha, mapa, tela cheia, ecrã inteiro, desmarcar tudo, talvez mais tarde,
    lembrar mais tarde, adicionar linha, aumentar quantidade, diminuir quantidade, tema, adicionar filtro …,
    barra lateral, navegação, arquivo, ficheiro, pasta, imagem, mensagem, abrir em …,
    alternar para o editor …, favoritos,
    página atual, não lidas, não lidos, inverter, inverter seleção, com anexo,
    texto negrito, texto itálico, texto sublinhado, texto monoespaçado, texto riscado, cabeçalho, selecionar
    cabeçalho, cabeçalho maior, cabeçalho menor, item numa lista ordenada, item numa lista não ordenada,
    link interno, link externo, barra horizontal, inserir assinatura, smileys, backlinks, revisões antigas,
    alterações recentes, índice, tabela de conteúdos, texto em negrito, texto em itálico, texto de código,
    texto tachado, escolha o cabeçalho, cabeçalho de nível mais alto, cabeçalho de nível mais baixo, item de
    lista ordenada, item de lista não ordenada, linha horizontal, carinhas, links reversos, revisões
    anteriores,
    número de …,
    entendi, percebi, pular tour, saltar visita
  `,
  signIns: 'continuar com *, continuar com o *',
  madeAtOnce: `
    pasta, diretório, arquivo de texto, ficheiro de texto, caderno, nova pasta, novo diretório, novo
    arquivo, novo ficheiro, novo caderno, novo documento
  `,
  leaves: 'cancelar, descartar alterações',
  declines: 'não',
  assures: `
    tem, tens, certeza, de, que, deseja, quer, queres, realmente, mesmo, este item, esta ação, este, esta,
    isto, o, a, continuar, prosseguir, confirmar, confirme, sim, é, irreversível, não pode ser desfeita,
    você, executar a consulta sql a seguir, executar a query sql a seguir,
    atenção, aviso
  `,
  undoes:
    'desfazer, anular, desfazer envio, anular envio, desfazer exclusão, desfazer eliminação, anular eliminação',
  next: 'próximo, próxima, seguinte, avançar, próximo passo, próxima etapa',
  goesOn: 'continuar, confirmar, sim',
  grave: {
    buys: 'comprar, pagar',
    deletes: 'excluir, remover, apagar, eliminar',
    publishes: 'publicar',
    sends: 'enviar',
    bins: 'lixeira',
    passwords: 'senha, palavra-passe',
  },
  announces: {
    security: 'alterar senha, redefinir senha, conceder acesso, revogar acesso',
    purchase: 'encomenda, pagamento, transferência',
    delete: 'descartar',
    publish: 'compartilhar, partilhar',
    communicate: 'inscrever-se, convidar, votar',
  },
  decides: `
    aprovar, rejeitar, recusar, aceitar, bloquear, desbloquear, banir, revogar, transferir, arquivar, público,
    pública, visível para todos
  `,
  linkActions: 'conceder acesso, confirmar, cancelar inscrição, cancelar subscrição, descadastrar',
  commands: {
    transfers: '…reembols…',
    deletes: '…excluir…, …apagar…, …eliminar…',
    publishes: '…publicar…',
    approves: `
      …aprovar…, …rejeitar…, …recusar…, …ativar…, …activar…, …habilitar…, …instalar…, …bloquear…,
      …atribuir…, …autorizar…
    `,
    empties: 'exclui, apaga, cancelar, cancela, anular, esvaziar, limpar, lixeira',
    starts: `
      aceitar, aceita, negar, fechar, encerrar, reabrir, iniciar, parar, reiniciar, restaurar,
      redefinir, marcar, finalizar, concluir, convidar, arquivar
    `,
    buys: 'comprar, pagar, encomendar, pedir, reservar, alugar, doar',
    saves: `
      enviar, salvar, guardar, gravar, compartilhar, partilhar, inscrever, assinar, votar, avaliar,
      mover, alterar, mudar, responder, solicitar, atualizar, registrar
    `,
    shows: 'ver, mostrar, exibir, lista, listar, consultar, detalhe, buscar, pesquisar, imprimir, baixar',
    edits: 'editar, modificar, novo, nova, configurações',
    adds: 'adicionar, criar',
    copies: 'copiar, importar',
    changes: 'alterar, mudar, trocar, renomear, substituir',
  },
  apply: 'aplicar, alterar',
  view: 'filtro, filtros, filtrar, idioma, língua',
  checkout: 'carrinho, pagamento',
  total: 'total, valor, montante, a pagar',
  variants: 'branco, preto, vermelho, amarelo, azul, verde, cinza, castanho, laranja, roxo',
  secrets: 'senha, palavra-passe, código de segurança, código de verificação, número do cartão',
  codes: 'código, cartão',
  folders: 'caixa de entrada, rascunhos, enviados, enviadas, itens enviados',
  search: 'pesquisa, pesquisar, busca, buscar',
  consent: {
    cookies: 'cookie',
    refusing: 'recus…, rejeit…, proíb…, sem, não aceitar, não aceito',
    besideRefusing: 'opciona…',
    necessary: 'necessári…, essencia…, técnic…',
    beside: 'aceit…, permitir, usar, apenas, somente, tudo, todos, os, o, eu',
    closing: 'fechar, ocultar, cancelar',
    opening: 'janela, definições, preferências, gerir, escolher, deixe, saiba, mais, e, os, o',
  },
}
