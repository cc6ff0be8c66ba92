// One open table of a dictionary, whichever library keeps it.
#pragma once
#include <memory>
#include <string>
#include <string_view>

#include "database/dictionary/files/table_layout.h"
#include "framework/base/error.h"

namespace vr {

// What a read looks for. The first four follow the order of a tag, the others that of the file.
enum class DictSearch { First, Next, Equal, EqualOrGreater, StepFirst, StepNext };

enum class DictAccess { Read, Write };

// A tag is an index of the table; it is named by its position in the table's layout.
//
// Failures of the library are shown to the user as they happen. They answer error::dictionaryIntegrityError.
class DictTableEngine {
 public:
  virtual ~DictTableEngine() = default;  // Closes the table.

  // Makes an empty table, with its index and memo file where it has them, and leaves it closed.
  virtual ErrorCode Create(const std::string& path) = 0;
  // After a failure nothing is open.
  virtual ErrorCode Open(const std::string& path, DictAccess) = 0;
  virtual ErrorCode Close() = 0;

  // The key has the values of the tag's fields as they lie in a row, one after the other. The row gets the
  // layout's size, with the memos' texts in it. Without such a row the answer is error::endOfFile; only the
  // library of older dictionaries then also shows that it does not find a key.
  virtual ErrorCode Read(DictSearch, size_t tag, std::string_view key, std::string& row) = 0;
  // The new row enters all indexes, whichever tag is named: only the library of older dictionaries wants one.
  virtual ErrorCode Insert(size_t tag, std::string_view row) = 0;
};

class XbaseAccessLibrary;
std::unique_ptr<DictTableEngine> MakeXbaseTableEngine(const DictTableLayout&);
std::unique_ptr<DictTableEngine> MakeXbaseTableEngine(const DictTableLayout&,
                                                      std::shared_ptr<XbaseAccessLibrary>);
std::unique_ptr<DictTableEngine> MakeBtrieveTableEngine(const DictTableLayout&);

// What differs between the two kinds of dictionaries.
struct DictTableFormat {
  std::unique_ptr<DictTableEngine> (*makeEngine)(const DictTableLayout&);
  bool
      isXbase;  // Only then are there index and memo files, and the tables that only xBase dictionaries have.
};
inline constexpr DictTableFormat kXbaseTables{MakeXbaseTableEngine, true};
inline constexpr DictTableFormat kBtrieveTables{MakeBtrieveTableEngine, false};

}  // namespace vr
