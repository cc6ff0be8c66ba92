/*
 * Turns a typed value in memory into the pieces of text, the alignment and the look that a report
 * shows. The other formatting entry points settle an object's settings, a default box or a sample
 * value, then pass on to FormatValue, which picks the formatter by type. The result goes into an
 * FLValueFormat; the FLValueBox is read for font and place, and takes back a height. PlaceInObject
 * has to run before FormatValue, which reads the box's alignment and can-grow.
 */
#include "values/format.h"

#include <algorithm>

#include "framework/app/message.h"
#include "framework/base/text.h"
#include "platform/base/text.h"
#include "text_ids.h"
#include "values/data_value.h"
#include "values/default_format.h"
#include "values/format_date.h"
#include "values/format_number.h"
#include "values/layout.h"
#include "values/object_look.h"

namespace vr {
namespace {

ErrorCode notFormatted(ErrorCode cause = 0) {
  return QMSetError(error::fieldValueNotFormatted, cause);
}

// The number is widened to 64 bits, where its own type can no longer be seen, so whether it was
// signed goes along.
template <class Whole>
ErrorCode formatWhole(FLValueFormat& out, const void* data, const RDFieldFormatInstance& format) {
  return out.FormatNumber(valueAs<Whole>(data), std::is_signed_v<Whole>, *format.number);
}

ErrorCode formatBoolean(std::string& text, bool truth, const RDBooleanFieldFormatInstance& format) {
  auto word = FLBooleanWord(truth, format);
  if (!word) return QMSetError(error::booleanNotFormatted);
  text = std::move(*word);
  return 0;
}

// Only the part of the format that belongs to the type is dereferenced, so that part must be set.
// A DateTime takes the whole format, since it needs the date, the time and their order.
ErrorCode formatByType(FLValueFormat& out, FieldType type, const void* data,
                       const RDFieldFormatInstance& format, FLValueBox& box) {
  const LogicalFont* font = box.fontColour ? box.fontColour->font.get() : nullptr;
  switch (type) {
    case FieldType::Int8s: return formatWhole<int8_t>(out, data, format);
    case FieldType::Int8u: return formatWhole<uint8_t>(out, data, format);
    case FieldType::Int16s: return formatWhole<int16_t>(out, data, format);
    case FieldType::Int16u: return formatWhole<uint16_t>(out, data, format);
    case FieldType::Int32s: return formatWhole<int32_t>(out, data, format);
    case FieldType::Int32u: return formatWhole<uint32_t>(out, data, format);
    case FieldType::Number: return FLFormatAmount(out, valueAs<double>(data), *format.number);
    case FieldType::Currency: return FLFormatAmount(out, valueAs<double>(data), *format.currency);
    case FieldType::Boolean: return formatBoolean(out.Text, valueAs<uint16_t>(data), *format.boolean);
    case FieldType::Date: return FLAppendDate(out.Text, valueAs<int32_t>(data), *format.date, font);
    case FieldType::Time: FLAppendTime(out.Text, valueAs<int32_t>(data), *format.time); return 0;
    case FieldType::DateTime: return FLAppendDateTime(out.Text, valueAs<DateTime>(data), format, font);
    default: return FLLayOutString(out, valueText(data), *format.string, box);
  }
}

bool isLaidOut(FieldType type) {
  return type == FieldType::String || type == FieldType::PersistentMemo;
}

// An unsigned type gets a negative sample of the signed type, so that there is a sign to show.
// Texts come back as String, also for a memo, and the caller must go on with the type answered
// here.
std::pair<FieldType, ValueBytes> sampleOf(FieldType type, uint32_t length) {
  constexpr uint32_t kMostLetters = 40, kMemoLetters = 254;
  constexpr double kAmount = -5555555.555555556;  // in hundredths: -55,555.56
  const DateTime when{QMDateToDayNumber(1999, 3, 1), QMTimeToSeconds(1, 23, 45)};
  auto letters = [](uint32_t count) {
    return std::pair(FieldType::String, ValueBytes::OfText(std::string(count, 'X')));
  };
  switch (type) {
    case FieldType::Int8s:
    case FieldType::Int8u: return {FieldType::Int8s, ValueBytes::Of<int8_t>(-55)};
    case FieldType::Int16s:
    case FieldType::Int16u: return {FieldType::Int16s, ValueBytes::Of<int16_t>(-5555)};
    case FieldType::Int32s:
    case FieldType::Int32u: return {FieldType::Int32s, ValueBytes::Of<int32_t>(-5555555)};
    case FieldType::Number:
    case FieldType::Currency: return {type, ValueBytes::Of(kAmount)};
    case FieldType::Boolean: return {type, ValueBytes::Of<uint16_t>(true)};
    case FieldType::Date: return {type, ValueBytes::Of(when.day)};
    case FieldType::Time: return {type, ValueBytes::Of(when.seconds)};
    case FieldType::DateTime: return {type, ValueBytes::Of(when)};
    // A field's length counts the end as well. Clamping before the subtraction keeps a length of 0
    // from wrapping: 0 gives no letters, 11 gives 10, and 300 gives 40.
    case FieldType::String: return letters(std::clamp(length, 1u, kMostLetters + 1) - 1);
    case FieldType::TransientMemo:
    case FieldType::PersistentMemo: return letters(kMemoLetters);
    default: return letters(std::min(length, kMostLetters));
  }
}

// A text as a search reads it, in one line. A tab or a break is a blank unless one stands before it, so that
// CR LF is one.
struct TextInLine {
  explicit TextInLine(std::string from) {
    QMString::Replace(from, "\u00A0", " ");
    for (const char c : from) {
      const bool isGap = c == '\t' || c == '\r' || c == '\n';
      // For an "a" and a "b" with CR LF between them, the CR becomes the blank at 1, and the LF is
      // left out and noted at 2, where the "b" then goes. Plain blanks in a row all stay.
      if (isGap && text.ends_with(' '))
        omitted.push_back(text.size());
      else
        text += isGap ? ' ' : c;
    }
  }
  std::string text;
  // Byte offsets into the text, ascending as upper_bound needs them, and repeated where several in
  // a row are left out.
  std::vector<size_t> omitted;  // where in it tabs and breaks are left out
};

}  // namespace

std::optional<std::string> FLBooleanWord(bool truth, const RDBooleanFieldFormatInstance& format) {
  if (uint32_t(format.outputType) > vrOneOrZero) return {};
  // The words lie in pairs, the false one first: output type 1 with true reads booleanWords + 3.
  return QMLoadString(textId::booleanWords + 2 * uint32_t(format.outputType) + truth);
}

// ---- The formatted value

void FLValueFormat::Reset() {
  for (std::string* text : {&ReserveLeadingFixed, &LeadingFixed, &ReserveLeading, &Leading, &Text,
                            &ReserveTrailing, &Trailing, &ReserveTrailingFixed, &TrailingFixed, &LinesText})
    text->clear();
  LeadingFixedInside = TrailingFixedInside = ShowSymbol = AllowFieldClipping = HasValue = CanGrow = true;
  Alignment = FirstLineIndent = LeftIndent = RightIndent = HeightBefore = 0;
  Rotation = 0;
  FontColour = nullptr;
  Lines.clear();
  Continues = false;
  // For a text that goes on, these must be saved before the reset and set again after it.
  StartOffset = LinesBefore = 0;
}

std::string FLValueFormat::GetKeyText() const {
  std::string shown;
  for (const std::string* piece : {&LeadingFixed, &Leading, &Text, &Trailing, &TrailingFixed})
    if (!piece->empty()) shown += *piece;
  return shown;
}

const std::string& FLValueFormat::GetString() {
  // Text itself is overwritten with the first line, so what it held before is gone. An empty first
  // line leaves it as it is.
  if (!Lines.empty() && Lines.front().length) Text = GetLine(0);
  return Text;
}

std::string_view FLValueFormat::GetLine(size_t index) const {
  // Offsets count from the start of the whole text, but LinesText begins with this piece's first
  // line. If that line is at 120, a line at 150 is found at 30. The index must be below
  // Lines.size().
  return std::string_view(LinesText).substr(Lines[index].offset - Lines.front().offset, Lines[index].length);
}

void FLValueFormat::TruncateLines(size_t count) {
  if (count >= Lines.size()) return;
  // The cut is where the first dropped line starts, which has to be read before Lines shrinks. A
  // count of 0 empties both.
  LinesText.resize(Lines[count].offset - Lines.front().offset);
  Lines.resize(count);
}

bool FLValueFormat::FindText(std::string_view sought, int32_t& position, TextMatch match) const {
  return FLFindText(Lines.empty() ? GetKeyText() : LinesText, sought, position, match);
}

bool FLFindText(std::string_view shown, std::string_view sought, int32_t& position, TextMatch match) {
  const int32_t start = std::max(position, 0);
  const TextInLine rest(QMString::MidToEnd(shown, start));
  const size_t found = QMStrFindLocale(rest.text, TextInLine(std::string(sought)).text, match);
  if (found >= rest.text.size()) return false;
  // Each tab or break left out up to the match is one character of the shown text, and is added
  // back. For "b" in "a", CR, LF, "b", the match is at 2 and one was left out at 2, so the
  // position is 3.
  const auto omitted = std::ranges::upper_bound(rest.omitted, found) - rest.omitted.begin();
  position = start + QMString::GetLength(std::string_view(rest.text).substr(0, found)) + int32_t(omitted);
  return true;
}

// ---- Formatting

ErrorCode FLValue::FormatValue(FLValueFormat& out, FieldType type, const void* data,
                               const RDFieldFormatInstance& format, FLValueBox& box) {
  out.ShowSymbol = box.showSymbol;
  out.FontColour = box.fontColour;
  out.Alignment = box.alignment ? box.alignment : IsNumericType(type) ? vrRightAlign : vrLeftAlign;
  out.CanGrow = box.canGrow;
  if (!FixedSizeOf(type) && !isLaidOut(type)) return notFormatted();
  out.HasValue = data != nullptr;
  if (!data) return 0;
  if (auto e = formatByType(out, type, data, format, box)) return notFormatted(e);

  // A value that is not laid out needs at least the height of its font: with a font 276 high, 200
  // becomes 276 and 300 stays. An empty size means that no place was given.
  if (!isLaidOut(type) && box.canGrow && box.size != Size{} && box.fontColour && box.fontColour->font)
    box.size.cy = std::max(box.size.cy, box.fontColour->font->GetMetrics().height);
  return 0;
}

ErrorCode FLValue::FormatValue(FLValueFormat& out, FieldType type, const DSDataValueBase& value,
                               const RDFieldFormatInstance& format, FLValueBox& box) {
  const void* data = nullptr;
  if (auto e = value.GetValuePtr(data)) return notFormatted(e);
  return FormatValue(out, type, data, format, box);
}

ErrorCode FLValue::FormatPlain(FLValueFormat& out, FieldType type, const void* data,
                               const RDFieldFormatInstance& format) {
  FLValueBox nowhere;
  return FormatValue(out, type, data, format, nowhere);
}

ErrorCode FLValue::FormatSample(FLValueFormat& out, FieldType type, uint32_t length,
                                const RDFieldFormatInstance& format, FLValueBox& box) {
  // The bytes must outlive the call below, which reads them through a pointer.
  const auto [sampleType, sample] = sampleOf(type, length);
  return FormatValue(out, sampleType, sample.data(), format, box);
}

void FLValue::PlaceInObject(FLValueFormat& out, const RDReportObjectFormatInstance& object, FLValueBox& box) {
  out.Rotation = object.rotation;
  box.canGrow = object.canGrow;
  // The box's own alignment wins. If the object has none either, FormatValue chooses by type.
  if (box.alignment == vrDefaultAlign) box.alignment = object.horAlignment;
}

ErrorCode FLValue::FormatForField(FLValueFormat& out, const std::string& designText,
                                  const RDReportObjectFormatInstance& object,
                                  const RDFieldFormatInstance& format, FLValueBox& box) {
  PlaceInObject(out, object, box);
  // The design text is a String whatever the field's type, so the format must have its string
  // part.
  return FormatValue(out, FieldType::String, designText.c_str(), format, box);
}

ErrorCode FLValue::FormatSampleForField(FLValueFormat& out, FieldType type, uint32_t length,
                                        const RDReportObjectFormatInstance& object,
                                        const RDFieldFormatInstance& format, FLValueBox& box) {
  PlaceInObject(out, object, box);
  return FormatSample(out, type, length, format, box);
}

std::optional<std::string> FLValue::FormatWithDefaults(FieldType type, const void* data) {
  if (!data) return "";
  FLValueFormat value;
  if (FormatPlain(value, type, data, defaultFormatFor(type))) return {};
  return value.GetKeyText();
}

}  // namespace vr
