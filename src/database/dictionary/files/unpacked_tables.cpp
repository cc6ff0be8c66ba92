/*
 * Takes a dictionary's file apart into the data, index and memo files of its tables, in a folder
 * that goes with the set of tables, and reads and writes them there through a table engine. Unpack
 * has to run first, since opening a table looks for the files that it has put there. A table
 * counts its openings, so that several users can share it, and keeps one current row, which a read
 * replaces. Opening a group of tables either succeeds as a whole or takes back what it has opened.
 */
#include "database/dictionary/files/unpacked_tables.h"

#include "framework/compressed_records.h"
#include "framework/files/file.h"
#include "platform/ole/byte_reader.h"

namespace vr {

namespace {

constexpr std::string_view kData = ".dbf", kIndex = ".mdx", kMemos = ".dbt";
constexpr std::string_view kFiles[] = {kData, kIndex, kMemos};

// Dictionaries have some megabytes. A forged one cannot fill the disk.
constexpr uint64_t kMostUnpackedBytes = uint64_t(1) << 30;

// Takes the files of the tables out of a dictionary's file, in their order.
class DictionaryUnpacking {
 public:
  explicit DictionaryUnpacking(QMTLVFile& records) : records_(records) {}

  // Writes the file with this tag to the path. When the next records are another file, there is none at the
  // path afterwards, and that is no failure.
  ErrorCode Next(uint16_t tag, const std::string& path) {
    // The file is made before it is known whether the next records belong to it. When they do not,
    // the empty file is removed again at the end.
    QMFile target;
    if (auto e = target.Open(path, CFile::modeCreate | CFile::modeReadWrite | CFile::shareDenyWrite))
      return e;
    // The limit is shared by the files of one dictionary: after a file of 300 MiB, the next may
    // have 724 of the 1024 MiB.
    const ErrorCode result = DecompressRecordsToFile(records_, tag, target, {.mostBytes = bytesLeft_});
    const bool isThere = !result;
    // Here endOfFile means that no file with this tag comes next. Other failures become an
    // integrity error.
    if (result && result != error::endOfFile) return QMSetError(error::dictionaryIntegrityError, result);
    uint64_t length = 0;
    if (auto e = target.GetLength(length)) return e;
    // The smaller of the two is taken off, so that the unsigned rest stops at 0 and does not wrap
    // round to a huge limit.
    bytesLeft_ -= std::min(bytesLeft_, length);
    if (auto e = target.Close()) return e;
    // The removal comes after Close, because an open handle could stand in its way.
    return isThere ? 0 : guarded([&] { removeFile(path); });
  }

 private:
  QMTLVFile& records_;
  uint64_t bytesLeft_ = kMostUnpackedBytes;
};

// How many of the three kinds of file the table has on the disk, from 0 to 3. Unpack tells a
// complete table from a partial one by it.
size_t countFiles(const DictUnpackedTable& table) {
  return size_t(std::ranges::count_if(
      kFiles, [&](std::string_view extension) { return fileExists(table.GetPath(extension)); }));
}

}  // namespace

// ---- a table

DictUnpackedTable::DictUnpackedTable(const DictTableLayout& layout, const DictTableFormat& format,
                                     std::string base)
    : layout_(layout), engine_(format.makeEngine(layout)), base_(std::move(base)) {}

DictUnpackedTable::~DictUnpackedTable() = default;

// The parts are joined as they are, so the base must already end with the separator of its folder.
std::string DictUnpackedTable::GetPath(std::string_view extension) const {
  return base_ + layout_.code + std::string(extension);
}

ErrorCode DictUnpackedTable::Open(DictAccess access) {
  if (openCount_ == 0) {
    // This is decided at the outermost Open and holds until the last Close. Nested openings do not
    // look at the disk again.
    isMissing_ = layout_.presence != DictPresence::Required && !fileExists(GetPath(kData));
    if (!isMissing_)
      if (auto e = engine_->Open(GetPath(kData), access)) return e;
  }
  ++openCount_;
  return 0;
}

ErrorCode DictUnpackedTable::Close() {
  // The order of the conditions matters: a surplus Close stops at the first, and the second lowers
  // the count. From a count of 2, one Close leaves 1 and returns, and the next reaches 0 and
  // closes the engine, unless there were no files to open.
  if (openCount_ == 0 || --openCount_ > 0 || isMissing_) return 0;
  return engine_->Close();
}

ErrorCode DictUnpackedTable::Rebuild() {
  return guarded([this] {
    // What is left of an incomplete table goes first, so that an old index or memo file does not
    // stay beside the new data.
    for (std::string_view extension : kFiles)
      if (const std::string path = GetPath(extension); fileExists(path)) removeFile(path);
    return engine_->Create(GetPath(kData));
  });
}

// The row must have exactly the layout's size, because the engine cuts its fields out at fixed
// offsets. A table that was opened without its files refuses rows.
ErrorCode DictUnpackedTable::Insert(size_t tag, std::string_view row) {
  if (openCount_ == 0 || isMissing_ || tag >= layout_.tags.size() || row.size() != layout_.rowSize())
    return QMSetError(error::dictionaryIntegrityError);
  return engine_->Insert(tag, row);
}

// The old row is dropped before the search, so views from GetRow or GetRecord end here, and the
// key must not point into the current row. After a failure the row is empty.
ErrorCode DictUnpackedTable::Read(DictSearch search, size_t tag, std::string_view key) {
  row_.clear();
  if (openCount_ == 0) return QMSetError(error::dictionaryIntegrityError);
  if (isMissing_ || tag >= layout_.tags.size()) return QMSetError(error::endOfFile);
  const ErrorCode result = engine_->Read(search, tag, key, row_);
  if (result) row_.clear();
  return result;
}

// The code of the failure is dropped: false stands for no row as well as for a failed read. Read
// itself tells them apart.
bool DictUnpackedTable::GetFirst() {
  return !Read(DictSearch::First);
}

bool DictUnpackedTable::GetNext() {
  return !Read(DictSearch::Next);
}

// Finds the first row whose first tag begins with the id. It relies on the id being the first
// field of the row too, as the check below compares the row's first bytes.
bool DictUnpackedTable::Seek(uint32_t id) {
  std::string start;
  appendNumber(start, id);
  // Where the key has a second part, it is the place of an owner's member. Zeros there find the first one.
  std::string key = start;
  key.resize(layout_.keySize(layout_.tags[0]));
  // The search may stop at a later id. If 5 is sought and the next key is that of 6, the read
  // succeeds, but the row does not start with 5 and is dropped.
  if (Read(DictSearch::EqualOrGreater, 0, key)) return false;
  if (row_.starts_with(start)) return true;
  row_.clear();
  return false;
}

// ---- all tables

DictUnpackedTables::DictUnpackedTables(const DictTableFormat& format) : format_(format) {
  // The order of the layouts is the order of DictFile, by which operator[] picks a table. The
  // tables refer to these layouts and do not copy them.
  for (const DictTableLayout& layout : kDictTableLayouts)
    tables_.push_back(std::make_unique<DictUnpackedTable>(layout, format, folder_ / ""));
}

DictUnpackedTables::~DictUnpackedTables() = default;

// The records are read straight through, once. The passes below must therefore ask for the files
// in the order in which they are stored: the data of the tables first, then index and memo, table
// by table.
ErrorCode DictUnpackedTables::Unpack(const std::string& dictionaryPath) {
  std::unique_ptr<QMTLVFile> records;
  if (auto e = QMOpenDiskFile(dictionaryPath, CFile::modeRead | CFile::shareDenyWrite, records)) return e;
  DictionaryUnpacking unpacking(*records);

  // Takes the next file out and judges its absence: a table that can be rebuilt may lack it, for
  // another one it is an integrity error.
  const auto unpack = [&](const DictUnpackedTable& table, uint16_t tag, std::string_view extension) {
    if (auto e = unpacking.Next(tag, table.GetPath(extension))) return e;
    const bool mayLack = table.GetLayout().presence == DictPresence::Rebuilt;
    return mayLack || fileExists(table.GetPath(extension)) ? 0 : QMSetError(error::dictionaryIntegrityError);
  };

  for (auto& table : tables_) {
    const DictTableLayout& layout = table->GetLayout();
    if (layout.onlyXbase() && !format_.isXbase) continue;
    if (auto e = unpack(*table, layout.dataTag(), kData)) return e;
  }
  // Older dictionaries have neither indexes nor memo files, and a table that they lack reads as empty.
  if (!format_.isXbase) return 0;

  for (auto& table : tables_) {
    const DictTableLayout& layout = table->GetLayout();
    if (auto e = unpack(*table, layout.indexTag(), kIndex)) return e;
    if (!layout.hasMemo()) continue;
    if (auto e = unpack(*table, layout.memoTag, kMemos)) return e;
  }
  for (auto& table : tables_) {
    const size_t count = countFiles(*table);
    // Data and index make 2 files, a memo file makes 3. A complete table stays as it is.
    if (count == (table->GetLayout().hasMemo() ? 3 : 2)) continue;
    // With a part of its files, the table may have had entries. An empty one in its place would open a
    // protected dictionary.
    if (count > 0 && table->GetLayout().file == DictFile::Security)
      return QMSetError(error::dictionaryIntegrityError);
    // The incomplete table starts anew and empty, even if it had its data and lacked just the
    // index.
    if (auto e = table->Rebuild()) return e;
  }
  return 0;
}

// Opens the matching tables by position. If the one at position 4 fails, the matching ones from 3
// down to 0 are closed again, which takes back one opening of each and leaves earlier openings
// alone.
template <class Condition>
ErrorCode DictUnpackedTables::openWhere(Condition condition) {
  for (size_t i = 0; i < tables_.size(); ++i) {
    if (!std::invoke(condition, tables_[i]->GetLayout())) continue;
    const ErrorCode result = tables_[i]->Open();
    if (!result) continue;
    closeWhere(condition, i);
    return result;
  }
  return 0;
}

// Closes the matching tables below the position, last one first. The position itself is not
// included, so the size of the list stands for the whole list. Failures to close are dropped.
template <class Condition>
void DictUnpackedTables::closeWhere(Condition condition, size_t before) {
  while (before-- > 0)
    if (std::invoke(condition, tables_[before]->GetLayout())) static_cast<void>(tables_[before]->Close());
}

ErrorCode DictUnpackedTables::Open(DictFileSet set) {
  return openWhere([set](const DictTableLayout& layout) { return layout.set == set; });
}

void DictUnpackedTables::Close(DictFileSet set) {
  closeWhere([set](const DictTableLayout& layout) { return layout.set == set; }, tables_.size());
}

// These tables may be open already as part of a set. The counts in the tables keep both uses
// apart, as long as each has its own close.
ErrorCode DictUnpackedTables::OpenFieldFiles() {
  return openWhere(&DictTableLayout::inFieldSet);
}

void DictUnpackedTables::CloseFieldFiles() {
  closeWhere(&DictTableLayout::inFieldSet, tables_.size());
}

}  // namespace vr
