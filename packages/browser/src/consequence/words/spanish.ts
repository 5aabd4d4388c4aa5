import type { LanguageWords } from './LanguageWords.ts'

export const SPANISH: LanguageWords = {
  locale: 'es',
  joints: 'y, e, luego',
  harmless: `
    insertar enlace, insertar imagen, insertar tabla, insertar fila …, insertar columna …, insertar bloque …,
    otro, otros, otras, acciones, calendario, contactos, archivos, imágenes, adjuntos, borradores, enviados,
    día, semana, mes,
    año, lista, idioma, idiomas, descripción, comentarios, pedidos, clientes, usuarios, estadísticas,
    informes, fuente, búsqueda avanzada, acerca de, contacto, soporte, historial …, salir, previsualización …,
    cerrar, atrás, ir a …, ir al …, continuar comprando, menú, ayuda, información, inicio, más …,
    todo, todos, hoy, ajustes, configuración, preferencias, opciones …, detalles …, perfil, notificaciones,
    mensajes, productos, categorías, grupos, carrito, mostrar …, ver …, ocultar …, abrir *, leer …,
    explorar …, navegar …, vista …, previsualizar …, buscar …, búsqueda, encontrar …, filtrar …, filtro,
    filtros, aplicar filtros, ordenar …, seleccionar …, selecciona …, seleccione …, selección, elegir …,
    elige …, elija …, alternar *, expandir …, colapsar …, cargar más …, recargar *, refrescar *, comparar …,
    editar …, personalizar …, gestionar …, administrar …, redactar …, escribir …, nuevo …,
    nueva …, deshacer …, rehacer, copiar …, pegar …, adjuntar …, traducir …, guardar borrador,
    guardar como borrador, imprimir …, descargar …, exportar …, reproducir …, salir de pantalla completa,
    añadir al *, añadir a la *, actualizar carrito, añade … carrito,
    insertar un nuevo …, insertar una nueva …, aplicar cupón, añadir dirección, agregar dirección,
    añadir imagen, iniciar sesión …, acceder, cerrar sesión, marcar como leído, marcar como no leído,
    marcar … leído, marcar … leídos, marcar … leídas, volver, volver a la …, volver al …, página siguiente,
    página anterior, regresar, anterior, mes siguiente, semana siguiente, no gracias, rechazar todo,
    agregar al carrito, seguir comprando, mostrar contraseña, agregar a la lista de deseos, reproducir, tablero, configuraciones, contraer, omitir, finalizar sesión, agregar destinatarios,
    página principal, agregar nuevo, agregar adjuntos, agregar archivos adjuntos, añadir cc, añadir cco,
    añadir bcc, añadir un contacto, agregar nueva dirección, borrar todos los filtros, cambiar idioma,
    cambiar vista, cerrar esta ventana, cancelar edición, comprobar ortografía, citar, saltar, examinar,
    orden ascendente, orden descendente, crear mensaje nuevo, mover arriba, volver arriba, búsquedas,
    cerrar diálogo, cerrar ventana, cerrar menú, cerrar panel, cerrar vista previa, cerrar mensaje,
    por página, elementos por página, filas por página, resultados por página, paso siguiente, siguiente paso,
    primero, primera, último, última, primera página, última página, índice, contenido, negrita, cursiva,
    subrayado, tachado, encabezado, párrafo, enlace, lista numerada, lista con viñetas, tabla, tipo de letra,
    tamaño de fuente, color de texto, color del texto, color de fondo, alinear a la izquierda, centrar,
    alinear a la derecha, justificar, texto sin formato, aumentar sangría, disminuir sangría,
    caracteres especiales, superíndice, subíndice, cita, edición rápida, añadir archivos,
    agregar archivos, versión para imprimir, visual, texto, carpetas, identidades, encabezados, direcciones,
    etiquetas, cuentas, fecha, hora, nombre, asunto, remitente, título, autor, estado, tipo, tamaño, talla,
    color, precio, cantidad, dirección, facturas, condiciones, privacidad, más información, página,
    página … de …, paso, paso … de …, cuadrícula, mapa, pantalla completa, deseleccionar todo,
    quizás más tarde, recordármelo más tarde, añadir fila, aumentar cantidad, disminuir cantidad, tema,
    añadir filtro …, agregar filtro …, idioma …, barra lateral, navegación, archivo, carpeta, imagen, mensaje,
    abrir en …, favoritos,
    página actual, no leído, no leídos, invertir selección, con adjunto,
    itálica, código, selecciona el título, título alto, título bajo, ítem de lista ordenada, ítem de lista
    desordenada, enlace interno, enlace externo, línea horizontal, insertar firma, sonrisas, añadir imágenes
    u otros ficheros, enlaces a esta página, revisiones antiguas, cambios recientes, tabla de contenidos,
    número de …,
    entendido, omitir la visita
  `,
  signIns: 'continuar con *',
  madeAtOnce: `
    carpeta, directorio, archivo de texto, cuaderno, nueva carpeta, nuevo directorio, nuevo archivo,
    nuevo fichero, nuevo cuaderno, nuevo documento
  `,
  leaves: 'cancelar, descartar cambios, descartar los cambios',
  declines: 'no',
  assures: `
    está, estás, seguro, segura, de, que, desea, deseas, quiere, quieres, realmente, este elemento, esta
    acción, este, esta, esto, el, la, lo, continuar, confirme, confirmar, sí, es, irreversible, no se puede
    deshacer, ejecutar la siguiente consulta,
    advertencia, atención, aviso
  `,
  undoes: 'deshacer, deshacer envío, deshacer el envío, deshacer eliminación, deshacer borrado',
  next: 'siguiente, próximo, próxima',
  goesOn: 'continuar, confirmar, sí',
  grave: {
    buys: 'comprar, pagar',
    deletes: 'eliminar, borrar',
    publishes: 'publicar',
    sends: 'enviar',
    bins: 'papelera',
    passwords: 'contraseña',
  },
  announces: {
    security: 'cambiar contraseña, restablecer contraseña, conceder acceso, revocar acceso',
    purchase: 'pedido, reservar, donar, pago, transferencia',
    delete: 'quitar, descartar',
    publish: 'compartir',
    communicate: 'suscribirse, invitar, votar',
  },
  decides: `
    aprobar, rechazar, aceptar, bloquear, desbloquear, expulsar, revocar, transferir, archivar, público,
    pública, visible para todos
  `,
  linkActions: 'conceder acceso, quitar, darse de baja, cancelar suscripción, confirmar',
  commands: {
    transfers: '…reembols…',
    deletes: '…eliminar…, …borrar…, …suprimir…, …quitar…',
    publishes: '…publicar…',
    approves: `
      …aprobar…, …rechazar…, …activar…, …habilitar…, …instalar…, …bloquear…, …asignar…, …autorizar…
    `,
    empties: 'elimina, borra, anular, anula, cancelar, cancela, vaciar, papelera',
    starts: `
      aceptar, acepta, denegar, cerrar, reabrir, iniciar, detener, parar, reiniciar, restaurar,
      restablecer, marcar, terminar, finalizar, invitar, archivar
    `,
    buys: 'comprar, pagar, pedir, reservar, alquilar, donar',
    saves: `
      enviar, guardar, grabar, compartir, inscribir, apuntar, firmar, votar, valorar, mover, cambiar,
      responder, solicitar, actualizar, registrar
    `,
    shows: 'ver, mostrar, lista, listar, listado, consultar, detalle, buscar, imprimir, descargar',
    edits: 'editar, modificar, nuevo, nueva, ajustes',
    adds: 'añadir, agregar, crear',
    copies: 'copiar, importar, subir',
    changes: 'cambiar, renombrar, reemplazar, sustituir',
  },
  apply: 'aplicar, cambiar',
  view: 'filtro, filtros, filtrar, idioma',
  checkout: 'carrito, pago',
  total: 'total, importe, monto, suma, a pagar',
  variants: 'blanco, negro, verde, rojo, azul, amarillo, naranja, morado',
  secrets: 'contraseña, código de seguridad, código de verificación, número de tarjeta',
  codes: 'código, tarjeta',
  folders: 'bandeja de entrada, borradores, enviados',
  search: 'buscar, búsqueda',
  consent: {
    cookies: 'cookie',
    refusing: 'rechaz…, deneg…, sin, no aceptar, no acepto',
    besideRefusing: 'no, opciona…',
    necessary: 'necesari…, esencial…, técnic…',
    beside: `
      acept…, permitir, usar, solo, todo, todas, las, lo, técnicamente, estrictamente, continuar
    `,
    closing: 'cerrar, ocultar, cancelar',
    opening: `
      ventana, ajust…, preferencias, gestionar, administrar, cambiar, elegir, quiero, la, las, de, tus, más, y
    `,
  },
}
