// The entries of the xBase driver that open, describe and read a table. file_api.h tells what the parameters
// without a name are.
#include <utility>

#include "database/drivers/file_api.h"
#include "framework/base/path.h"
#include "plugins/database/common/xbase/cursor.h"
#include "plugins/database/common/xbase/description.h"

namespace vr::xbase {
namespace {

using cells::answer;

constexpr FieldLayout kLayout = FieldLayout::Layout1;  // of the interface version that library.cpp answers

// What a handle stands for.
struct OpenFile {
  // The cursor is built on this table. It is declared further down, so it is destroyed first.
  std::unique_ptr<Table> table;
  // The type under which date-and-time columns are described to the report.
  FieldType timestamps = FieldType::DateTime;
  // The index file that the user has attached, with its keys. Both stay empty when there is none,
  // or when it is the table's own .mdx.
  std::string attachedName;
  std::vector<IndexKey> attachedKeys;

  std::optional<Cursor> cursor;  // It exists while the table is read.
  // Stored when reading begins, because the lookups that need it are separate calls.
  bool partialMatch = false;
};

// A handle is the address of its OpenFile. Nothing is checked here, so 0 or a closed handle must
// not arrive.
OpenFile& fileOf(DriverHandle handle) {
  return *reinterpret_cast<OpenFile*>(handle);
}

// For the entries that need a read in progress. Called before an Init entry or after
// TermDataFileForReading, they get a Failure instead of an empty cursor.
Cursor& cursorOf(DriverHandle handle) {
  OpenFile& file = fileOf(handle);
  if (!file.cursor) throw Failure(DriverCode::Failed, textId::sqlBadRequest, {file.table->path()});
  return *file.cursor;
}

// Takes the bits of open_option out of the cell for the handle. Answers null for a file of another format.
std::unique_ptr<OpenFile> openTable(const char* path, DriverHandle* cell) {
  // The cell brings the options in and takes the handle out. It is cleared before anything can
  // fail; otherwise the option bits would be left there and look like a handle.
  const DriverHandle options = std::exchange(*cell, 0);
  // The bits say "not DOS", so a caller that sets none gets DOS texts.
  auto table = Table::open(SourceFile(path), {.dosStrings = !(options & open_option::kStringsNotDos),
                                              .dosMemos = !(options & open_option::kMemosNotDos)});
  if (!table) return nullptr;
  auto file = std::make_unique<OpenFile>();
  file->table = std::move(table);
  // When both bits are set, the date wins, as it is tested last.
  if (options & open_option::kDateTimeAsString) file->timestamps = FieldType::String;
  if (options & open_option::kDateTimeAsDate) file->timestamps = FieldType::Date;
  return file;
}

// Gives up ownership: from here on only CloseDataFile frees the file. A null pointer becomes the
// handle 0.
DriverHandle handleOf(std::unique_ptr<OpenFile> file) {
  return reinterpret_cast<DriverHandle>(file.release());
}

// Fields and indexes come from the descriptions that the caller hands back, not from the table
// anew. A cursor left from an earlier read is replaced.
void startReading(OpenFile& file, const DataFileInfo& info, const IndexInfo* indexes, RowFilter filter) {
  file.cursor.emplace(*file.table, describeTable(info, kLayout),
                      indexes ? describeIndexes(*indexes) : TableIndexes(), std::move(filter));
}

}  // namespace

// ---- Opening

VR_DRIVER_ENTRY(file_entry, OpenDataFileIfRecognizedVer113)
(const char* path, DriverFlag, DriverFlag* recognized, DriverHandle* handle, DriverFlag, char**, DriverFlag,
 const char*, const char*, const char*, const char*, DriverMessage message) {
  *recognized = 0;
  // A file of another format is no failure here: the handle becomes 0 and so does the flag.
  return answer(message, [&] {
    *handle = handleOf(openTable(path, handle));
    *recognized = *handle != 0;
  });
}

VR_DRIVER_ENTRY(file_entry, OpenDataAndIndexFileIfRecogV113)
(const char* path, const char* indexPath, DriverFlag* recognized, DriverHandle* handle, char**, DriverFlag,
 const char*, const char*, const char*, const char*, DriverMessage message) {
  *recognized = 0;
  return answer(message, [&] {
    // The file belongs to this pointer until the end, so a failure on the way frees it and leaves
    // the handle 0.
    auto file = openTable(path, handle);
    if (!file) return;
    SourceFile index{std::string(indexPath)};
    auto keys = readIndexKeys(index);
    TableIndexes usable;
    if (keys) addIndexKeys(usable, *file->table, descriptionOf(*file->table), *keys, indexPath);
    // Reached with no keys read as well as with keys of which none suits the table. Past this line
    // the keys exist, so they are taken below without another test.
    if (usable.indexes.empty()) throw Failure(DriverCode::Failed, textId::xbaseUnusableIndex, {path});
    // The keys of the table's own .mdx are listed in any case.
    if (!equalNames(fileNameOf(indexPath), QMSplitPath(path).name + ".mdx")) {
      // Only a foreign index is remembered. For orders.dbf, the file orders.mdx is passed over
      // here, or its keys would be listed twice.
      file->attachedName = fileNameOf(indexPath);
      file->attachedKeys = std::move(*keys);
    }
    *handle = handleOf(std::move(file));
    *recognized = 1;
  });
}

// The description names the fields of the chosen index, so its file is not needed.
VR_DRIVER_ENTRY(file_entry, OpenDataFileAndIndexChoiceVer113)
(const char* path, const DataFileInfo*, const IndexInfo*, DriverHandle* handle, DriverFlag, const char*,
 const char*, const char*, const char*, DriverMessage message) {
  return answer(message, [&] {
    *handle = handleOf(openTable(path, handle));
    // The report already knows this file as a table, so one that is not recognized is an error
    // here, unlike in the entries above.
    if (!*handle) throw Failure(DriverCode::FileIntegrity, textId::xbaseDamaged, {path});
  });
}

// Takes the ownership back and clears the caller's handle, so closing the same cell twice does
// nothing the second time. The cursor goes with the file if reading was not ended.
VR_DRIVER_ENTRY(file_entry, CloseDataFile)(DriverHandle* handle, DriverMessage) {
  const std::unique_ptr<OpenFile> closed(reinterpret_cast<OpenFile*>(std::exchange(*handle, 0)));
  return DriverCode::Ok;
}

// ---- Describing

VR_DRIVER_ENTRY(file_entry, FetchDataFileInfo)
(DriverHandle handle, DriverFlag, DataFileInfo** info, DriverMessage message) {
  const OpenFile& file = fileOf(handle);
  // The block belongs to the caller until it comes back through FreeDataFileInfo. Its
  // date-and-time columns have the type chosen at opening.
  return answer(message,
                [&] { *info = new TableBlock(descriptionOf(*file.table, file.timestamps), kLayout); });
}

VR_DRIVER_ENTRY(file_entry, FreeDataFileInfo)(DataFileInfo** info, DriverMessage) {
  freeDriverBlock(info);
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(file_entry, FetchDataFileIndexInfo)
(DriverHandle handle, const DataFileInfo* info, IndexInfo** block, DriverMessage message) {
  return answer(message, [&] {
    const OpenFile& file = fileOf(handle);
    const Table& table = *file.table;
    // Without a description from the caller, the table's own is used, so that the indexes can name
    // their fields either way.
    const TableDescription description = info ? describeTable(*info, kLayout) : descriptionOf(table);
    TableIndexes indexes = indexesOf(table, description);
    // The attached keys join those that the table has of itself. An attached file whose keys were
    // not kept adds nothing.
    addIndexKeys(indexes, table, description, file.attachedKeys, file.attachedName);
    *block = new IndexBlock(std::move(indexes));
  });
}

VR_DRIVER_ENTRY(file_entry, FreeDataFileIndexInfo)(IndexInfo** block, DriverMessage) {
  freeDriverBlock(block);
  return DriverCode::Ok;
}

// ---- Reading

VR_DRIVER_ENTRY(file_entry, InitDataFileForReadingVer17)
(DriverHandle handle, const DataFileInfo* info, const IndexInfo* indexes, const RangeRecord* const* records,
 uint16_t rangeCount, DriverFlag* limitsRanges, DriverMessage message) {
  return answer(message, [&] {
    OpenFile& file = fileOf(handle);
    std::vector<RangeDescription> ranges;
    // Null records are skipped, so the filter sees only ranges that are there.
    for (const RangeRecord* record : driverArray(records, rangeCount))
      if (record) ranges.push_back(describeRange(*record));
    RowFilter filter(*file.table, ranges);
    // Asked before the filter is moved into the cursor. The flag tells the caller whether all of
    // its ranges are applied here; the pointer may be null.
    if (limitsRanges) *limitsRanges = filter.appliesAll();
    startReading(file, *info, indexes, std::move(filter));
  });
}

VR_DRIVER_ENTRY(file_entry, InitDataFileAndIndexForReadV115)
(DriverHandle handle, const DataFileInfo* info, const IndexInfo* indexes, const LookupOptions* options,
 DriverMessage message) {
  return answer(message, [&] {
    // No ranges come with this entry, so the filter is an empty one and every row that the key
    // finds can count.
    fileOf(handle).partialMatch = options->partialMatch;
    startReading(fileOf(handle), *info, indexes, {});
    // Must follow startReading, which makes the cursor.
    fileOf(handle).cursor->expectLookUps();
  });
}

// Rows and expected memos go to memory if they are few enough, for a table that is read later or
// repeatedly.
VR_DRIVER_ENTRY(file_entry, KeepForLater)(DriverHandle handle, DriverMessage message) {
  return answer(message, [&] { fileOf(handle).table->keepAll(); });
}

// Ends the read but leaves the table open, so another Init entry can follow with the same handle.
VR_DRIVER_ENTRY(file_entry, TermDataFileForReading)(DriverHandle handle, DriverMessage) {
  fileOf(handle).cursor.reset();
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(file_entry, NRecurringRecordsToRead)
(DriverHandle handle, uint32_t* count, DriverMessage message) {
  // Deleted rows are left out. No cursor is needed, so the count can be asked for before reading
  // begins.
  return answer(message, [&] { *count = fileOf(handle).table->countLiveRows(); });
}

VR_DRIVER_ENTRY(file_entry, ReadNextRecurringRecordVer15)
(DriverHandle handle, std::byte* values, DriverFlag* nulls, std::byte* keys, DriverFlag* keyNulls,
 DriverFlag* gotRecord, uint32_t* skipped, DriverMessage message) {
  *gotRecord = 0;
  // The flag is already 0 here, so a failure cannot pass for a record.
  return answer(message, [&] {
    *gotRecord = cursorOf(handle).readNext({values, nulls}, {keys, keyNulls}, *skipped);
  });
}

// A table that a report takes for flat gives its first record.
VR_DRIVER_ENTRY(file_entry, ReadFlatRecordVer15)
(DriverHandle handle, std::byte* values, DriverFlag* nulls, std::byte* keys, DriverFlag* keyNulls,
 DriverFlag* gotRecord, DriverMessage message) {
  // This entry has no parameter for the skipped rows, but the one it calls writes their number; it
  // is dropped here.
  uint32_t skipped = 0;
  return ReadNextRecurringRecordVer15(handle, values, nulls, keys, keyNulls, gotRecord, &skipped, message);
}

VR_DRIVER_ENTRY(file_entry, LookupMatchingRecurringRecVer15)
(DriverHandle handle, const std::byte* key, const DriverFlag* partNulls, uint16_t partCount, DriverFlag first,
 std::byte* values, DriverFlag* nulls, std::byte* keys, DriverFlag* keyNulls, DriverFlag* gotRecord,
 DriverMessage message) {
  *gotRecord = 0;
  return answer(message, [&] {
    Cursor& cursor = cursorOf(handle);
    // Only the first call for a key seeks. Later ones leave the flag unset and go on from the
    // place of the last match, so the key is not looked at again.
    if (first) cursor.seek(key, partNulls, partCount, fileOf(handle).partialMatch);
    *gotRecord = cursor.readMatch({values, nulls}, {keys, keyNulls});
  });
}

// ---- Memos

VR_DRIVER_ENTRY(file_entry, FetchPersistentMemoField)
(DriverHandle handle, const std::byte* slot, char** memo, DriverMessage message) {
  // Works only while a cursor exists, so memos must be fetched before reading is ended. The text
  // goes back through FreePersistentMemoField.
  return answer(message, [&] { *memo = cursorOf(handle).newMemo(slot); });
}

VR_DRIVER_ENTRY(file_entry, FreePersistentMemoField)(DriverHandle, char** memo, DriverMessage) {
  freeDriverText(memo);
  return DriverCode::Ok;
}

// All its memos are persistent: without the handle, a reference means nothing.
VR_DRIVER_ENTRY(file_entry, FetchMemoField)(const std::byte*, char**, DriverMessage) {
  return DriverCode::NotSupported;
}

// FetchMemoField hands out no text, so there is none to free.
VR_DRIVER_ENTRY(file_entry, FreeMemoField)(char**, DriverMessage) {
  return DriverCode::NotSupported;
}

}  // namespace vr::xbase
