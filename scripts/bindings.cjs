/** In place of the package of this name, which looks for a native module in many places each time Velmora starts. */
module.exports = name => require(`better-sqlite3/build/Release/${name}`)
