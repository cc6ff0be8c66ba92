// A table of an older dictionary, through the record manager that keeps it (files/table_libraries.h).
#include <array>

#include "database/dictionary/files/table_engine.h"
#include "database/dictionary/files/table_libraries.h"
#include "platform/base/enum_size.h"
#include "platform/ole/byte_reader.h"

namespace vr {

namespace {

enum BtrieveOperation : uint16_t {
  OpenFile = 0,
  CloseFile = 1,
  InsertRow = 2,
  GetEqual = 5,
  GetNext = 6,
  GetGreaterOrEqual = 9,
  GetFirst = 12,
  CreateFile = 14,
  StepNext = 24,
  StepFirst = 33,
};
constexpr int16_t kKeyNotFound = 4, kEndOfRows = 9;
constexpr int8_t kAccelerated = -1, kReadOnly = -2;  // in place of a key's number
constexpr size_t kMostKeyBytes = 255;

// What a new file is made from:
//
//   row length, page size, number of keys   2 bytes each
//   10 bytes                                0
//   for each part of a key
//     position from 1, length, flags        2 bytes each
//     4 bytes                               0
//     type                                  1 byte, 1: integer
//     5 bytes                               0
//   zeros up to 176 bytes
std::string definitionOf(const DictTableLayout& layout, uint16_t rowSize) {
  constexpr uint16_t kPageSize = 2048, kMayRepeat = 1, kHasNextPart = 0x10, kHasType = 0x100;
  std::string bytes;
  for (size_t value : {size_t(rowSize), size_t(kPageSize), layout.tags.size()})
    appendNumber(bytes, uint16_t(value));
  bytes.append(10, '\0');
  for (const DictTagLayout& tag : layout.tags) {
    const uint16_t flags = kHasType | (&tag == &layout.tags[0] ? 0 : kMayRepeat);
    const auto addPart = [&](uint8_t field, uint16_t partFlags) {
      appendNumber(bytes, uint16_t(layout.offsetOf(field) + 1));
      appendNumber(bytes, layout.fields[field].size);
      appendNumber(bytes, partFlags);
      bytes.append(4, '\0').append(1, '\1').append(5, '\0');
    };
    const bool hasSecond = tag.second != DictTagLayout::kNone;
    addPart(tag.first, hasSecond ? flags | kHasNextPart : flags);
    if (hasSecond) addPart(tag.second, flags);
  }
  bytes.resize(176);
  return bytes;
}

class BtrieveTableEngine final : public DictTableEngine {
 public:
  explicit BtrieveTableEngine(const DictTableLayout& layout)
      : layout_(layout),
        rowSize_(layout.file == DictFile::Parameters ? kShortParameterRow : layout.rowSize()) {}
  ~BtrieveTableEngine() override { static_cast<void>(Close()); }

  ErrorCode Create(const std::string& path) override {
    // Only tables that a dictionary may lack are ever made.
    if (layout_.presence != DictPresence::Rebuilt || layout_.onlyXbase())
      return QMSetError(error::dictionaryIntegrityError);
    std::string definition = definitionOf(layout_, rowSize_);
    return check(callWithPath(CreateFile, definition, path, /*keyNumber=*/0));
  }

  ErrorCode Open(const std::string& path, DictAccess access) override {
    std::string row(rowSize_, '\0');
    const ErrorCode result =
        check(callWithPath(OpenFile, row, path, access == DictAccess::Write ? kAccelerated : kReadOnly));
    isOpen_ = !result;
    return result;
  }

  ErrorCode Close() override {
    if (!isOpen_) return 0;
    isOpen_ = false;
    std::string none;
    return check(call(CloseFile, none, /*keySize=*/0, /*keyNumber=*/0));
  }

  ErrorCode Read(DictSearch search, size_t tag, std::string_view key, std::string& row) override {
    // The operations that search, in the order of DictSearch.
    constexpr BtrieveOperation kOperations[] = {GetFirst,          GetNext,   GetEqual,
                                                GetGreaterOrEqual, StepFirst, StepNext};
    static_assert(std::size(kOperations) == enumSize<DictSearch>());
    row.assign(rowSize_, '\0');
    // The next row follows the key that the library gave with the last one.
    if (search != DictSearch::Next) setKey(key);
    const int16_t status = call(kOperations[size_t(search)], row, keySizeOf(tag), int8_t(tag));
    row.resize(layout_.rowSize());  // A parameter's row is shorter here (kShortParameterRow).

    const bool seeks = search == DictSearch::Equal || search == DictSearch::EqualOrGreater;
    if (status == kEndOfRows && !seeks) return QMSetError(error::endOfFile);
    // `check` shows any other status to the user, also that a key was not found.
    const ErrorCode result = check(status);
    return status == kKeyNotFound || status == kEndOfRows ? QMSetError(error::endOfFile) : result;
  }

  ErrorCode Insert(size_t tag, std::string_view row) override {
    std::string shortRow(row.substr(0, rowSize_));
    return check(call(InsertRow, shortRow, keySizeOf(tag), int8_t(tag)));
  }

 private:
  // Shows a failure to the user.
  ErrorCode check(int16_t status) {
    if (status == 0) return 0;
    library_.ReportStatus(status);
    return QMSetError(error::dictionaryIntegrityError);
  }

  uint8_t keySizeOf(size_t tag) const { return uint8_t(layout_.keySize(layout_.tags[tag])); }
  void setKey(std::string_view key) {
    key_.fill('\0');
    std::ranges::copy(key.substr(0, kMostKeyBytes), key_.begin());
  }

  int16_t callWithPath(BtrieveOperation operation, std::string& data, const std::string& path,
                       int8_t keyNumber) {
    constexpr int16_t kInvalidName = 11;
    if (path.size() > kMostKeyBytes) return kInvalidName;
    setKey(path);
    return call(operation, data, uint8_t(path.size()), keyNumber);
  }

  // The data become as long as the library says.
  int16_t call(BtrieveOperation operation, std::string& data, uint8_t keySize, int8_t keyNumber) {
    const size_t room = data.size();
    auto length = uint16_t(room);
    const int16_t status = library_.call(operation, positionBlock_.data(), data.data(), &length, key_.data(),
                                         keySize, keyNumber);
    data.resize(std::min<size_t>(length, room));
    return status;
  }

  const DictTableLayout& layout_;
  const uint16_t rowSize_;
  const std::shared_ptr<BtrieveLibrary> heldLibrary_ = BtrieveLibrary::Get();
  BtrieveLibrary& library_ = *heldLibrary_;
  std::array<char, BtrieveLibrary::kPositionBlockSize> positionBlock_{};
  std::array<char, kMostKeyBytes + 1> key_{};  // The library may fill it up to its greatest length.
  bool isOpen_ = false;
};

}  // namespace

std::unique_ptr<DictTableEngine> MakeBtrieveTableEngine(const DictTableLayout& layout) {
  return std::make_unique<BtrieveTableEngine>(layout);
}

}  // namespace vr
