// A value set is stored with the saved data of a report.
//
//   55   kind (compact), count of values (word), count of library states (word)
//   57   index of the variable (short), size (word; 0: no value), elements of an array (word), data
//   58   library (text), size (long), bytes
//   56   no value
//
//   data   amounts as doubles, booleans as words, dates and times as longs, texts; both bounds of a range;
//          all elements of an array; then one byte of flags for each range
//   size   FLTypeRow::storedSize, for each element: it tells types apart, and is not the length of the data
//
// Old archives, which are only read, hold the same in another order:
//
//   version, kind, count of values (words)
//   each value       0, 1, index, whether it has data, elements (words), data
//   since 0x501      count of library states (word); each: 0, 1 (words), library, size, bytes
//
// Sound reports hold values that belong to no variable: a subreport's shared variables have the index -1, and
// older writers also counted local variables. Those are skipped, as are the states of missing libraries.
#include <cmath>

#include "formula/variables/value_set.h"
#include "framework/objects/record_form.h"

namespace vr {
namespace {

enum ValueSetTag : uint16_t { kSetTag = 55, kSetEndTag = 56, kValueTag = 57, kStateTag = 58 };
constexpr uint16_t kSetVersion = 0x701, kValueVersion = 0x700, kStateVersion = 0x701;
constexpr uint16_t kOldestArchive = 0x500, kArchiveWithStates = 0x501;
constexpr uint8_t kAllRangeFlags = RangeBothIncluded | RangeNoUpper | RangeNoLower;

ErrorCode damaged(ErrorCode cause = 0) {
  return QMSetError(error::unsupportedVersion, cause);
}

size_t storedSizeOf(FLValueType type, size_t elements) {
  return FLTypeRowOf(type).storedSize * (FLIsArray(type) ? elements : 1);
}

// ---- Writing data

ErrorCode writeScalars(QMTSLVStream& stream, const FLRunValue& value) {
  switch (value.kind()) {
    case FLRunKind::Boolean: return stream.WriteWord(value.boolean());
    case FLRunKind::Date: return stream.WriteLong(value.day());
    case FLRunKind::Time: return stream.WriteLong(value.seconds());
    case FLRunKind::DateTime:
      if (auto e = stream.WriteLong(value.day())) return e;
      return stream.WriteLong(value.seconds());
    case FLRunKind::String: return stream.WriteStringInCharset(value.text());
    case FLRunKind::Range:
    case FLRunKind::Array:
      for (const FLRunValue& item : value.items())
        if (auto e = writeScalars(stream, item)) return e;
      return 0;
    default: return stream.WriteDouble(value.scaled());
  }
}

ErrorCode writeData(QMTSLVStream& stream, const FLRunValue& value) {
  if (auto e = writeScalars(stream, value)) return e;
  for (const FLRunValue& element : value.is(FLRunKind::Array) ? value.items() : std::span(&value, 1))
    if (element.is(FLRunKind::Range))
      if (auto e = stream.WriteByte(element.flags())) return e;
  return 0;
}

ErrorCode saveLibraryState(QMTSLVStream& stream, const FLUserFunctionState& state) {
  const std::string& bytes = state.GetBytes();
  if (auto e = stream.BeginRecord(kStateTag, kStateVersion, 4)) return e;
  if (auto e = stream.WriteStringInCharset(state.GetLibraryName())) return e;
  if (auto e = stream.WriteDWord(uint32_t(bytes.size()))) return e;
  if (auto e = stream.WriteBytes(bytes.data(), bytes.size())) return e;
  return stream.EndRecord();
}

// ---- Reading data

ErrorCode readScalar(FieldSink& sink, FLValueType type, FLRunValue& value) {
  if (type == FLValueType::String) {
    std::string text;
    if (auto e = sink.Text(text)) return e;
    value = FLRunValue::String(text);
    return value.length() > kFLMaxTextLength ? damaged() : 0;
  }
  if (FLIsNumberLike(type)) {
    double scaled = 0;
    if (auto e = sink.Real(scaled)) return e;
    value = FLRunValue::Exact(scaled, type == FLValueType::Number ? FLRunKind::Number : FLRunKind::Currency);
    return 0;
  }
  int64_t first = 0, second = 0;
  if (auto e = sink.Number(type == FLValueType::Boolean ? As::Word : As::Long, first)) return e;
  switch (type) {
    case FLValueType::Boolean: value = FLRunValue::Boolean(first); break;
    case FLValueType::Date: value = FLRunValue::Date(int32_t(first)); break;
    case FLValueType::Time: value = FLRunValue::Time(int32_t(first)); break;
    default:
      if (auto e = sink.Number(As::Long, second)) return e;
      value = FLRunValue::DateTime({int32_t(first), int32_t(second)});
  }
  return 0;
}

// The data of another type of the same size may read as something that no variable can hold.
bool isPossible(const FLRunValue& scalar) {
  if (scalar.isNumeric()) return std::isfinite(scalar.scaled());
  if (!scalar.is(FLRunKind::Time) && !scalar.is(FLRunKind::DateTime)) return true;
  return scalar.seconds() >= kNoTime && scalar.seconds() < kSecondsPerDay;
}

// The value stays None when the data are not possible.
ErrorCode readData(FieldSink& sink, FLValueType type, size_t elements, FLRunValue& value) {
  if (!FLIsArray(type)) elements = 1;
  if (!elements || elements > sink.BytesLeft() || !FLTypeRowOf(type).storedSize) return damaged();
  std::vector<FLRunValue> items(FLHasRanges(type) ? 2 * elements : elements);
  for (FLRunValue& scalar : items)
    if (auto e = readScalar(sink, FLElementType(type), scalar)) return e;
  const bool possible = std::ranges::all_of(items, isPossible);
  for (size_t i = 0; FLHasRanges(type) && i < elements; ++i) {
    int64_t flags = 0;
    if (auto e = sink.Number(As::Byte, flags)) return e;
    if (flags > kAllRangeFlags) return damaged();
    items[i] = FLRunValue::Range(items[2 * i], items[2 * i + 1], uint8_t(flags));
  }
  if (possible) value = FLIsArray(type) ? FLRunValue::Array({items.data(), elements}) : items[0];
  return 0;
}

ErrorCode beginItem(FieldSink& sink, ValueSetTag tag, uint16_t version) {
  if (sink.Records()) {
    const ErrorCode e = sink.Begin(tag, version, 4);
    return e == error::recordNotFound ? damaged(e) : e;  // the count is false
  }
  for (int64_t expected : {0, 1}) {
    int64_t word = 0;
    if (auto e = sink.Number(As::Word, word)) return e;
    if (word != expected) return damaged();
  }
  return 0;
}

}  // namespace

// ---- Writing

ErrorCode FLVariableValueSet::SaveTSLV(QMTSLVStream& stream) {
  FieldSink sink(stream, true);
  if (auto e = sink.Begin(kSetTag, kSetVersion, 4)) return e;
  if (auto e = stream.WriteCompactWord(uint16_t(kind_))) return e;
  for (int64_t count : {std::ssize(values_), std::ssize(libraryStates_)})
    if (auto e = sink.Count(As::Word, count)) return e;
  if (auto e = sink.End()) return e;
  for (const auto& held : values_)
    if (auto e = saveValue(stream, *held)) return e;
  for (const auto& state : libraryStates_)
    if (auto e = saveLibraryState(stream, *state)) return e;
  if (auto e = sink.Begin(kSetEndTag, kSetVersion, 0)) return e;
  return sink.End();
}

ErrorCode FLVariableValueSet::saveValue(QMTSLVStream& stream, const FLVariableValue& held) const {
  const FLRunValue& value = held.value;
  const FLValueType type = held.variable.GetValueType();
  const int32_t index = owner_ ? owner_->GetVariableManager().IndexOf(held.variable) : kNotFound;
  const size_t elements = value.is(FLRunKind::Array) ? value.items().size() : 0;
  const size_t size = value ? storedSizeOf(type, elements) : 0;
  if ((value && FLTypeOfValue(value) != type) || size > UINT16_MAX) return QMSetError(error::notSupported);
  if (auto e = stream.BeginRecord(kValueTag, kValueVersion, 4)) return e;
  for (uint16_t word : {uint16_t(index), uint16_t(size), uint16_t(elements)})
    if (auto e = stream.WriteWord(word)) return e;
  if (value)
    if (auto e = writeData(stream, value)) return e;
  return stream.EndRecord();
}

// ---- Reading

ErrorCode FLVariableValueSet::LoadTSLV(QMTSLVStream& stream) {
  if (auto e = Update(nullptr)) return e;
  FieldSink sink(stream, false);
  uint16_t kind, values, states;
  if (auto e = sink.Begin(kSetTag, kSetVersion, 4)) return e;
  if (auto e = stream.ReadCompactWord(kind)) return e;
  if (auto e = stream.ReadWord(values)) return e;
  if (auto e = stream.ReadWord(states)) return e;
  if (auto e = sink.End()) return e;
  kind_ = FLValueSetKind(kind);

  sink.stopTag = kSetEndTag;
  for (; values; --values)
    if (auto e = loadValue(sink)) return e;
  for (; states; --states)
    if (auto e = loadLibraryState(sink)) return e;
  sink.stopTag = QMTSLVStream::kEndOfContents;
  if (auto e = sink.Begin(kSetEndTag, kSetVersion, 0)) return e;
  return sink.End();
}

ErrorCode FLVariableValueSet::SerializeEx(QMArchive& archive) {
  if (archive.IsStoring()) return QMSetError(error::notSupported);
  if (auto e = Update(nullptr)) return e;
  FieldSink sink(archive);
  uint16_t version, kind, values, states = 0;
  if (auto e = archive.ReadVersion({kOldestArchive, kArchiveWithStates}, &version)) return e;
  if (auto e = archive.ReadWord(kind)) return e;
  kind_ = FLValueSetKind(kind);

  if (auto e = archive.ReadWord(values)) return e;
  for (; values; --values)
    if (auto e = loadValue(sink)) return e;
  if (version >= kArchiveWithStates)
    if (auto e = archive.ReadWord(states)) return e;
  for (; states; --states)
    if (auto e = loadLibraryState(sink)) return e;
  return 0;
}

ErrorCode FLVariableValueSet::loadValue(FieldSink& sink) {
  int64_t index = 0, size = 0, elements = 0;  // in archives the size is only a flag
  if (auto e = beginItem(sink, kValueTag, kValueVersion)) return e;
  if (auto e = sink.Number(As::Short, index)) return e;
  if (auto e = sink.Number(As::Word, size)) return e;
  if (auto e = sink.Number(As::Word, elements)) return e;
  FLFormulaVariable* variable = owner_ ? owner_->GetVariableManager().GetAt(int32_t(index)) : nullptr;

  if (size && sink.Records()) {
    if (elements > size) return damaged();
    if (!variable || size_t(size) != storedSizeOf(variable->GetValueType(), size_t(elements)))
      return sink.End();
  }
  FLRunValue value;
  if (size) {
    if (!variable) return damaged();  // nothing tells where the data of an archive end
    if (auto e = readData(sink, variable->GetValueType(), size_t(elements), value)) return e;
  }
  if (variable) ownValueOf(*variable) = std::move(value);
  return sink.End();
}

ErrorCode FLVariableValueSet::loadLibraryState(FieldSink& sink) {
  std::string name;
  int64_t size = 0;
  if (auto e = beginItem(sink, kStateTag, kStateVersion)) return e;
  if (auto e = sink.Text(name)) return e;
  if (auto e = sink.Number(As::DWord, size)) return e;
  if (uint64_t(size) > sink.BytesLeft()) return damaged();
  std::string bytes(size_t(size), '\0');
  if (auto e = sink.Records() ? sink.Records()->ReadBytes(bytes.data(), bytes.size())
                              : guarded([&] { sink.Archive()->ReadBytes(bytes.data(), bytes.size()); }))
    return e;
  if (auto library = FLUserFunctionLibraries::FindLibraryByName(name))
    libraryStates_.push_back(makeRef<FLUserFunctionState>(std::move(*library), std::move(bytes)));
  return sink.End();
}

}  // namespace vr
