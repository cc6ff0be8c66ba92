// Values in the form in which libraries get and give them (vrufl.h). A value is a row of scalars: itself, two
// bounds, or those of all its elements. The row of an array lies in a block, any other in the UFValue itself.
#pragma once
#include <memory>
#include <vector>

#include "formula/ufl/vrufl.h"
#include "formula/values/run_value.h"

namespace vr {

// Converts our range flags to those of libraries, which mark the bounds that are left out, and back. Also
// called RangeFlagsFromLibrary.
constexpr uint8_t RangeFlagsToLibrary(uint8_t flags) {
  return flags ^ RangeBothIncluded;
}

// The memory of one call.
class FLCallMemory {
 public:
  // Whether the library takes marked texts.
  explicit FLCallMemory(bool marksTexts) : marksTexts_(marksTexts) {}

  uint16_t TextRoom() const { return marksTexts_ ? UFMarkedTextRoom : UFTextRoom; }

  template <class T>
  T* Allocate(size_t count) {  // zeroed
    return reinterpret_cast<T*>(blocks_.emplace_back(std::make_unique<char[]>(count * sizeof(T))).get());
  }

  // The flags stay null without ranges. A text may be too long.
  ErrorCode Write(const FLRunValue&, UFValue& to, uint8_t*& rangeFlags);

 private:
  ErrorCode writeScalar(const FLRunValue&, char*& row);

  const bool marksTexts_;
  std::vector<std::unique_ptr<char[]>> blocks_;
};

// The room for a result. It is read from where it was made, whatever the library did to the pointers.
class FLResultRoom {
 public:
  // Enters the room for a result into the block. The count is that of an array's elements.
  FLResultRoom(FLValueType, uint16_t count, uint16_t textRoom, FLCallMemory&, UFParameterBlock&);
  ErrorCode Read(std::vector<FLRunValue>& elements) const;  // What is no array gives one element.

 private:
  ErrorCode readScalar(size_t index, FLRunValue&) const;
  ErrorCode readRange(size_t index, FLRunValue&) const;

  const FLValueType type_, scalar_;
  const size_t count_, textRoom_;
  const UFParameterBlock& block_;
  char *row_ = nullptr, *texts_ = nullptr;
  uint8_t* rangeFlags_ = nullptr;
};

}  // namespace vr
