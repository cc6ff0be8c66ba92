// The entries of the xBase access library, "X2IXBSE.DLL", through which the tables of dictionaries are made,
// read and written. The engine and the library share this header only.
//
// An entry answers 0, a negative number for an error, or a positive one for a warning. Handles are -1 when
// they are closed. Arguments named `unused` are 0, and `work` is a number that only the library uses. Rows
// lie in memory as files/table_layout.h says, but a memo's place holds its 32-bit block number until the
// engine has fetched its text. Texts are of code page 1252, but for paths.
#pragma once
#include <cstdint>

namespace vr {

using XbaseHandle = int32_t;
inline constexpr XbaseHandle kClosedXbaseHandle = -1;

// A field of a table that is to be created.
struct DictFileField {
  const char* name;
  int32_t type;  // 'C', 'N' or 'M'
  int32_t width;
  int32_t decimals;
};

// A tag of its index.
struct DictFileTag {
  const char* name;
  int32_t keyWidth;
  int32_t fieldCount;
  const DictFileField* const* fields;
};

// What a field is in memory.
enum class DictValueKind : uint16_t { Word = 3, Number = 5, Text = 11 };

// A field of a row in memory.
struct DictRecordField {
  const char* name;
  uint16_t kind;  // DictValueKind
  uint16_t number;
  uint16_t offset;
  uint16_t width;
  uint16_t type;
  uint16_t size;
};

// How the values lie in a key that is searched.
struct DictKeyPart {
  const char* name;
  uint16_t kind;
  uint32_t width;
  uint32_t offset;
};
struct DictKeyLayout {
  uint32_t count;
  const DictKeyPart* const* parts;
};

enum class XbaseSearch : int32_t {
  Equal = 13,
  EqualOrGreater = 14,
  NextInTag = 65,   // With `first`, the first one.
  NextInFile = 66,  // The same in the order in which the rows lie.
};

namespace xbase_access_entry {

using XDBInitXbase = int32_t(int32_t unused);
using XDBTermXbase = int32_t(int32_t unused);
// Answers 0 when the buffer of 512 bytes holds the result's message.
using XDBGetMsgFromResource = int32_t(int32_t result, char* message);

// Without a memo path the table has no memos. The tag that is named is opened too.
using XDBOpenForWriteAndRead = int32_t(const char* path, const char* memoPath, int32_t unused,
                                       const char* tagName, XbaseHandle* data, XbaseHandle* memo,
                                       XbaseHandle* index, XbaseHandle* tag, int32_t unused2,
                                       int32_t unused3);
// `closed` points to a handle that is closed already.
using XDBCloseDataFile = int32_t(XbaseHandle* data, XbaseHandle* index, XbaseHandle* memo,
                                 XbaseHandle* closed, int32_t unused);
using XDBOpenTag = int32_t(const char* name, XbaseHandle index, XbaseHandle* tag, int32_t number);
using XDBCloseTag = int32_t(XbaseHandle tag);

using XDBCreateTableNIndex = int32_t(const char* path, int32_t fieldCount, const DictFileField* const* fields,
                                     int32_t unused, int32_t tagCount, const DictFileTag* const* tags,
                                     int32_t hasMemo);
// Sets a field of the row that is inserted next. `type` says what `value` is: a text for 'C' and 'M', a
// double for 'N'.
using XDBPutFieldData = int32_t(XbaseHandle data, XbaseHandle memo, const void* value, int32_t type,
                                int32_t fieldNumber, int32_t unused, int32_t unused2);
using XDBInsertRecordAndTagsForCDW = int32_t(XbaseHandle data, int32_t unused, int32_t* work, int32_t unused2,
                                             const XbaseHandle* tags, int32_t tagCount);

// `found` and `hasRead` become 1 when there is such a row, and the record then holds it. The fields of the
// record end with a null.
using XDBReadOrSearchRecordByKey = int32_t(XbaseHandle* data, XbaseHandle* tag, const void* key,
                                           int32_t unused, XbaseSearch search, const DictKeyLayout* keyLayout,
                                           int16_t* found, void* record, const DictRecordField* const* fields,
                                           int32_t unused2, int32_t* work, int16_t* hasRead, int32_t first);
// The text belongs to the library, and holds until the next call with this memo file.
using XDBFetchPersistentMemoField = int32_t(XbaseHandle memo, int32_t block, char** text, int32_t unused);

}  // namespace xbase_access_entry

}  // namespace vr
