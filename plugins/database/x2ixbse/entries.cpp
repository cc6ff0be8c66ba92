// The xBase access library, "X2IXBSE.DLL": its twelve entries. xbase_access_api.h says what they do.
//
// One number stands for a table, its memos, its index and its tags. An index file is made but never read:
// each search says what its key is made of.
#include <mutex>
#include <utility>

#include "platform/base/text.h"
#include "plugins/database/common/cells/failure.h"
#include "plugins/database/x2ixbse/open_table.h"
#include "plugins/export/common/thread_safe.h"  // defines entries of the library

#define VR_XBASE_ENTRY(name)                                                           \
  extern "C" __attribute__((visibility("default"))) vr::xbase_access_entry::name name; \
  extern "C" int32_t name

namespace vr::xbase {
namespace {

std::mutex entering;
// The engine may end the library when the statics of this one are gone.
std::map<XbaseHandle, OpenTable>& openTables = *new std::map<XbaseHandle, OpenTable>;
XbaseHandle lastHandle = 0;  // No number is used again.

thread_local char lastMessage[kDriverMessageSize];
thread_local int32_t lastResult = 0;

// Runs the body of an entry, and answers 0 unless it throws.
template <class Body>
int32_t enter(Body body) noexcept {
  const std::lock_guard lock(entering);
  *lastMessage = 0;
  // Errors are negative here.
  lastResult = -int32_t(cells::answer(lastMessage, body));
  return lastResult;
}

OpenTable& tableOf(XbaseHandle handle) {
  const auto found = openTables.find(handle);
  if (found == openTables.end()) throw Failure(DriverCode::Failed, textId::sqlBadRequest, {""});
  return found->second;
}

}  // namespace

VR_XBASE_ENTRY(XDBInitXbase)(int32_t) {
  return 0;
}

VR_XBASE_ENTRY(XDBTermXbase)(int32_t) {
  return enter([] {
    for (auto& [handle, table] : openTables) table.flush();
    openTables.clear();
  });
}

VR_XBASE_ENTRY(XDBGetMsgFromResource)(int32_t result, char* message) {
  constexpr size_t kMessageSize = 512;
  if (result != lastResult || !*lastMessage) return 1;
  putDriverText(message, kMessageSize, toCodePage(lastMessage));
  return 0;
}

// ---- Opening

VR_XBASE_ENTRY(XDBCreateTableNIndex)
(const char* path, int32_t fieldCount, const DictFileField* const* fields, int32_t, int32_t,
 const DictFileTag* const*, int32_t hasMemo) {
  return enter([&] {
    std::vector<NewColumn> columns;
    for (const DictFileField* field : std::span(fields, size_t(fieldCount)))
      columns.push_back({field->name, char(field->type), uint16_t(field->width), uint8_t(field->decimals)});
    TableWriter::create(path, columns, {.hasMemos = hasMemo != 0});
  });
}

VR_XBASE_ENTRY(XDBOpenForWriteAndRead)
(const char* path, const char* memoPath, int32_t, const char*, XbaseHandle* data, XbaseHandle* memo,
 XbaseHandle* index, XbaseHandle* tag, int32_t, int32_t) {
  return enter([&] {
    openTables.try_emplace(lastHandle + 1, path, memoPath);
    *data = *index = *tag = ++lastHandle;
    *memo = memoPath ? lastHandle : kClosedXbaseHandle;
  });
}

VR_XBASE_ENTRY(XDBCloseDataFile)
(XbaseHandle* data, XbaseHandle* index, XbaseHandle* memo, XbaseHandle*, int32_t) {
  return enter([&] {
    const XbaseHandle closed = std::exchange(*data, kClosedXbaseHandle);
    *index = *memo = kClosedXbaseHandle;
    tableOf(closed);
    const auto table = openTables.extract(closed);
    table.mapped().flush();
  });
}

VR_XBASE_ENTRY(XDBOpenTag)(const char*, XbaseHandle index, XbaseHandle* tag, int32_t) {
  return enter([&] {
    tableOf(index);
    *tag = index;
  });
}

VR_XBASE_ENTRY(XDBCloseTag)(XbaseHandle) {
  return 0;
}

// ---- Writing

VR_XBASE_ENTRY(XDBPutFieldData)
(XbaseHandle data, XbaseHandle, const void* value, int32_t type, int32_t field, int32_t, int32_t) {
  return enter([&] {
    OpenTable& table = tableOf(data);
    if (type == 'N') return table.putNumber(field, valueAs<double>(value));
    const std::string_view text = static_cast<const char*>(value);
    type == 'M' ? table.putMemo(field, text) : table.putText(field, text);
  });
}

VR_XBASE_ENTRY(XDBInsertRecordAndTagsForCDW)
(XbaseHandle data, int32_t, int32_t*, int32_t, const XbaseHandle*, int32_t) {
  return enter([&] { tableOf(data).addRow(); });
}

// ---- Reading

VR_XBASE_ENTRY(XDBReadOrSearchRecordByKey)
(XbaseHandle* data, XbaseHandle*, const void* key, int32_t, XbaseSearch search, const DictKeyLayout* layout,
 int16_t* found, void* record, const DictRecordField* const* fields, int32_t, int32_t*, int16_t* hasRead,
 int32_t first) {
  *found = *hasRead = 0;
  return enter([&] {
    size_t fieldCount = 0;
    while (fields[fieldCount]) ++fieldCount;
    OpenTable::Request request{.search = search,
                               .first = first != 0,
                               .key = static_cast<const char*>(key),
                               .fields = {fields, fieldCount}};
    if (layout) request.keyParts = {layout->parts, layout->count};
    *found = *hasRead = tableOf(*data).read(request, static_cast<char*>(record));
  });
}

VR_XBASE_ENTRY(XDBFetchPersistentMemoField)(XbaseHandle memo, int32_t block, char** text, int32_t) {
  *text = nullptr;
  return enter([&] { *text = tableOf(memo).readMemo(uint32_t(block)).data(); });
}

}  // namespace vr::xbase
