#include "formula/ufl/blocks.h"

#include <algorithm>
#include <cmath>

#include "platform/base/stored_text.h"
#include "platform/base/text.h"

namespace vr {
namespace {

// Scalars lie as they do in fields; a text is a pointer.
size_t widthOf(FLValueType scalar) {
  return scalar == FLValueType::String ? sizeof(char*) : FLTypeRowOf(scalar).fieldLength;
}

size_t scalarsIn(FLValueType type, size_t elements) {
  return FLHasRanges(type) ? 2 * elements : elements;
}

char* makeRow(FLValueType type, size_t elements, FLCallMemory& memory, UFValue& value) {
  if (!FLIsArray(type)) return reinterpret_cast<char*>(&value);
  return value.text = memory.Allocate<char>(scalarsIn(type, elements) * widthOf(FLElementType(type)));
}

template <class T>
void append(char*& row, T value) {
  std::memcpy(row, &value, sizeof value);
  row += sizeof value;
}

// The rest of the engine counts on amounts that are finite, and on dates and times that exist. Ranges of all
// dates begin at day 0.
ErrorCode faultOf(const FLRunValue& value) {
  if (value.isNumeric()) return std::isfinite(value.scaled()) ? 0 : error::numericOverflow;
  const bool both = value.is(FLRunKind::DateTime);
  if ((both || value.is(FLRunKind::Date)) &&
      (value.day() < kNoDate || value.day() > QMDateToDayNumber(9999, 12, 31)))
    return error::yearOutOfRange;
  if ((both || value.is(FLRunKind::Time)) && (value.seconds() < kNoTime || value.seconds() >= kSecondsPerDay))
    return error::invalidDateOrTime;
  return 0;
}

}  // namespace

// ---- Arguments

ErrorCode FLCallMemory::writeScalar(const FLRunValue& value, char*& row) {
  if (value.is(FLRunKind::String)) {
    const std::string bytes = marksTexts_ ? toStoredText(value.text()) : toCodePage(value.text());
    if (bytes.size() >= TextRoom()) return error::stringResultTooLong;
    char* text = Allocate<char>(TextRoom());
    bytes.copy(text, bytes.size());
    append(row, text);
  } else if (value.isNumeric()) {
    append(row, value.scaled());
  } else {
    row = std::copy_n(static_cast<const char*>(value.data()), widthOf(FLTypeOfValue(value)), row);
  }
  return 0;
}

ErrorCode FLCallMemory::Write(const FLRunValue& value, UFValue& to, uint8_t*& rangeFlags) {
  const FLValueType type = FLTypeOfValue(value);
  const std::span<const FLRunValue> elements = FLIsArray(type) ? value.items() : std::span(&value, 1);
  char* row = makeRow(type, elements.size(), *this, to);
  uint8_t* flags = rangeFlags = FLHasRanges(type) ? Allocate<uint8_t>(elements.size()) : nullptr;
  for (const FLRunValue& element : elements) {
    if (flags) *flags++ = RangeFlagsToLibrary(element.flags());
    for (const FLRunValue& scalar : flags ? element.items() : std::span(&element, 1))
      if (auto e = writeScalar(scalar, row)) return e;
  }
  return 0;
}

// ---- Results

FLResultRoom::FLResultRoom(FLValueType type, uint16_t count, uint16_t textRoom, FLCallMemory& memory,
                           UFParameterBlock& block)
    : type_(type),
      scalar_(FLElementType(type)),
      count_(FLIsArray(type) ? count : 1),
      textRoom_(std::max<size_t>(textRoom, 1)),
      block_(block),
      row_(makeRow(type, count_, memory, block.result)) {
  if (FLIsArray(type)) block.elementCount = count;
  if (FLHasRanges(type)) block.rangeFlags = rangeFlags_ = memory.Allocate<uint8_t>(count_);
  const size_t scalars = scalarsIn(type, count_);
  char* row = row_;
  if (scalar_ == FLValueType::String) {
    texts_ = memory.Allocate<char>(scalars * textRoom_);
    for (size_t index = 0; index < scalars; ++index) append(row, texts_ + index * textRoom_);
  } else if (scalar_ == FLValueType::DateTime && FLIsArray(type)) {
    // Elements that the library leaves alone are null; those of other types are 0.
    for (size_t index = 0; index < scalars; ++index) append(row, UFDateTime{kNoDate, kNoTime});
  }
}

ErrorCode FLResultRoom::readScalar(size_t index, FLRunValue& value) const {
  if (texts_) {
    const char* text = texts_ + index * textRoom_;
    value = FLRunValue::String(fromStoredText({text, strnlen(text, textRoom_ - 1)}));
  } else {
    value = FLValueOfFieldData(FLTypeRowOf(scalar_).fieldType, row_ + index * widthOf(scalar_));
  }
  return faultOf(value);
}

ErrorCode FLResultRoom::readRange(size_t index, FLRunValue& range) const {
  const uint8_t flags =
      RangeFlagsToLibrary(rangeFlags_[index]) & (RangeBothIncluded | RangeNoLower | RangeNoUpper);
  FLRunValue lower = FLDefaultValue(scalar_), upper = lower;
  if (auto e = flags & RangeNoLower ? 0 : readScalar(2 * index, lower)) return e;
  if (auto e = flags & RangeNoUpper ? 0 : readScalar(2 * index + 1, upper)) return e;
  range = FLMakeRange(std::move(lower), std::move(upper), flags);
  return 0;
}

ErrorCode FLResultRoom::Read(std::vector<FLRunValue>& elements) const {
  const size_t count = FLIsArray(type_) ? block_.elementCount : 1;
  if (count > count_) return error::arraySubscriptOutOfRange;
  elements.resize(count);
  for (size_t index = 0; index < count; ++index)
    if (auto e = rangeFlags_ ? readRange(index, elements[index]) : readScalar(index, elements[index]))
      return e;
  return 0;
}

}  // namespace vr
