// The columns of a definition, and their keys.
#include "database/access/read/field_services.h"
#include "database/access/stored_text.h"
#include "database/access/tables/table_places.h"
#include "database/definition/work.h"
#include "framework/objects/archive.h"
#include "framework/objects/record_stream.h"
#include "report/fields/field_reference.h"

namespace vr {
namespace {

// A key that is a name is a stored text with its terminator.
bool isNameKey(uint16_t kind) {
  return kind == uint16_t(DBObjectKind::FieldByName);
}

// The key goes out as a kind word, a length word and then the bytes, and readColumnKey takes them
// back in that order, so the two must change together. A template lets a record stream and an
// archive share one layout. For kNoFieldHandle nothing is looked up: kind 0 and length 0 are
// written, which resolveKey turns back into no handle.
template <class Stream>
ErrorCode writeColumnKey(const DBOpenedDatabase& database, DBFieldHandle handle, Stream& stream) {
  uint16_t kind = 0;
  std::string bytes;
  if (handle != kNoFieldHandle) {
    DBObjectKey key;
    if (auto e = DBDefGetObjectKindAndDescriptor(database, handle, key)) return e;
    kind = uint16_t(key.kind);
    bytes = isNameKey(kind) ? toStoredText(key.descriptor) + '\0' : key.descriptor;
  }
  // The length has to fit its 16-bit word, so 65535 bytes is the most, a name's terminator
  // included. Checking before the first write means a refused key leaves nothing half written in
  // the stream.
  if (bytes.size() > UINT16_MAX) return QMSetError(error::notSupported);
  if (auto e = stream.WriteWord(kind)) return e;
  if (auto e = stream.WriteWord(uint16_t(bytes.size()))) return e;
  for (const char byte : bytes)
    if (auto e = stream.WriteByte(uint8_t(byte))) return e;
  return 0;
}

// `bytes` must arrive empty, since its own size counts the bytes read so far. A failure midway
// leaves it partly filled, and both callers then return without using it.
template <class Stream>
ErrorCode readColumnKey(Stream& stream, uint16_t& kind, std::string& bytes) {
  uint16_t length = 0;
  if (auto e = stream.ReadWord(kind)) return e;
  if (auto e = stream.ReadWord(length)) return e;
  for (uint8_t byte = 0; bytes.size() < length; bytes.push_back(char(byte)))
    if (auto e = stream.ReadByte(byte)) return e;
  return 0;
}

// Whoever asks for a name tells the user what is missing, or was only trying.
template <class Search>
ErrorCode searchWithoutMessages(DBReportOptions options, Search&& search) {
  // The options came by value, so the caller's own are not altered. The scope is a named local
  // because it has to last until the search has returned.
  options.morePrintEngineErrorMessages = false;
  const DBOptionsScope scope(options);
  return search();
}

}  // namespace

ErrorCode DBDatabaseDefinition::FindField(std::string_view table, std::string_view field,
                                          DBFieldHandle& handle) {
  return FindQualifiedField(std::string(table).append(".").append(field), handle);
}

// Without a document, the columns already learned are tried first, and a hit needs no search. A
// document's fields skip both the lookup and the learning, and go to the search each time.
ErrorCode DBDatabaseDefinition::FindQualifiedField(std::string_view name, DBFieldHandle& handle) {
  DBConnectionRecord& connection = database_->Connection();
  const bool indexed = !database_->HasDocument();
  if (const auto column = indexed ? work_->columns.Find(connection, std::string(name)) : std::nullopt) {
    handle = database_->fields.Add(*column);
    return 0;
  }
  if (auto e =
          searchWithoutMessages(options(), [&] { return DBDefFindQualifiedField(*database_, name, handle); }))
    return e;
  // After a search that succeeded, the table is learned only if the column's full name is exactly
  // the one asked for. A name that the search matched in some other spelling teaches nothing, and
  // is searched for again next time.
  const auto column = indexed ? database_->fields.Resolve(handle) : std::nullopt;
  if (column && DBQualifiedFieldName(*column->table, column->number) == name)
    work_->columns.Learn(*column->table, uint16_t(*DBDefGetSessionIndex(*database_, *column->table)));
  return 0;
}

ErrorCode DBDatabaseDefinition::GetColumnInfo(DBFieldHandle handle, DBColumnInfo& info) const {
  return DBDefDescribeField(*database_, handle, info);
}

// A column that has gone has no counts any more, so neither of these can fail in a way that matters.
void DBDatabaseDefinition::CountField(DBFieldHandle handle, CountedAs as) {
  DBFieldChain& fields = database_->fields;
  if (fields.Has(handle))
    static_cast<void>(as == CountedAs::Use ? fields.AddUse(handle) : fields.AddHold(handle));
}

void DBDatabaseDefinition::ReleaseField(DBFieldHandle handle, CountedAs as) {
  DBFieldChain& fields = database_->fields;
  // Uses and holds are counted apart, and a release with nothing left to release is ignored. With
  // one use and no holds, releasing a use goes through, while releasing a hold does nothing.
  const DBFieldChain::Counts counts = fields.CountsOf(handle);
  if (as == CountedAs::Use ? counts.uses > 0 : counts.holds > 0)
    static_cast<void>(as == CountedAs::Use ? fields.ReleaseUse(handle) : fields.ReleaseHold(handle));
}

// Without a document the answer is false and no error. If the column can't be described, the error
// is returned and isFormula stays false.
ErrorCode DBDatabaseDefinition::IsDictionaryFormula(DBFieldHandle handle, bool& isFormula) const {
  isFormula = false;
  if (!database_->HasDocument()) return 0;
  DBColumnInfo info;
  if (auto e = GetColumnInfo(handle, info)) return e;
  isFormula = info.notSelectable;  // Of a dictionary's fields, this holds for the formulas alone.
  return 0;
}

// ---- Keys

ErrorCode DBDatabaseDefinition::WriteColumnReference(DBFieldHandle handle, QMTSLVStream& stream) const {
  return writeColumnKey(*database_, handle, stream);
}

ErrorCode DBDatabaseDefinition::WriteArchivedColumnReference(DBFieldHandle handle, QMArchive& archive) const {
  return writeColumnKey(*database_, handle, archive);
}

// If the key can't be read, the handle keeps its old value. Once resolveKey starts, the handle is
// reset first, so a key that isn't found doesn't leave the old column behind.
ErrorCode DBDatabaseDefinition::ReadColumnReference(DBFieldHandle& handle, QMTSLVStream& stream) {
  uint16_t kind = 0;
  std::string bytes;
  if (auto e = readColumnKey(stream, kind, bytes)) return e;
  return resolveKey(kind, bytes, handle);
}

ErrorCode DBDatabaseDefinition::ReadArchivedColumnReference(DBFieldHandle& handle, QMArchive& archive) {
  uint16_t kind = 0;
  std::string bytes;
  if (auto e = readColumnKey(archive, kind, bytes)) return e;
  return resolveKey(kind, bytes, handle);
}

ErrorCode DBDatabaseDefinition::resolveKey(uint16_t kind, std::string_view bytes, DBFieldHandle& handle) {
  handle = kNoFieldHandle;
  // This is what writeColumnKey leaves for no column, so it succeeds with no handle. Kind 0 with
  // bytes is not that case and goes on to DBDefResolveObject.
  if (kind == 0 && bytes.empty()) return 0;
  // The name ends at its first null. If there is none, find answers npos and substr keeps all the
  // bytes, so an unterminated name is read as well.
  if (isNameKey(kind)) return FindQualifiedField(fromStoredText(bytes.substr(0, bytes.find('\0'))), handle);
  return DBDefResolveObject(*database_, {DBObjectKind(kind), std::string(bytes)}, handle);
}

}  // namespace vr
