// A field in the content of a page. The second form is for paragraphs, if the stream allows it.
//
//   48 { common, value text, tool tip, second text, [value] }
//   49 { common, first line from 1, last line, tool tip, second text, 0, has value, [value] }   lines   50
//
// In a cell they are 58, 59 and 60, and row and column stand before the tool tip. The value text:
//
//   indexes       compact   of its field format and its font
//   lines         2 bytes   their count
//   flags         1 byte    1, 2 the fixed decorations lie inside | 4 number | 8 has value | 16 never clipped
//   decorations   texts     ten, of a number; the last two are always empty
//   lines         texts
#include "output/formatting/objects/formatted_field.h"
#include "output/formatting/objects/page_content_writer.h"
#include "report/objects/report_object.h"
#include "report/text/line_order.h"
#include "values/format_values.h"

namespace vr {
namespace {

constexpr uint16_t kValueTag = 48, kParagraphsTag = 49, kValueInCellTag = 58, kParagraphsInCellTag = 59;
enum : uint8_t { kLeadingInside = 1, kTrailingInside = 2, kNumber = 4, kHasValue = 8, kNeverClipped = 16 };

std::string textOfLine(const RDParagraph& paragraph, uint32_t line) {
  const TextPlace start = paragraph.GetLineStart(line).start, end = paragraph.GetLineStart(line + 1).start;
  std::string text;
  for (uint32_t i = start.element; i <= end.element && i < paragraph.GetElements().size(); ++i) {
    const std::string_view all = paragraph.GetElement(i).GetText();
    text += all.substr(0, i == end.element ? end.offset : all.size())
                .substr(i == start.element ? start.offset : 0);
  }
  text.erase(text.find_last_not_of("\r\n") + 1);
  return text;
}

}  // namespace

void PFFormattedFieldObject::RegisterResources(PageContentWriter& stream) {
  PFFormattedObject::RegisterResources(stream);
  stream.AddFont(fontColour_.get());
  stream.AddFieldFormat(GetReportObject(), fieldFormat_.get());
  if (paragraphs_ && stream.HasValueFormatOption(vrAllowComplexFieldFormatting))
    registerFontsOf(*paragraphs_, stream);
}

ErrorCode PFFormattedFieldObject::save(PageContentWriter& stream, Point offset,
                                       std::optional<CellPlace> cell) const {
  if (!IsVisible() && !stream.HasValueFormatOption(vrIncludeHiddenFields)) return 0;
  const bool withValues = stream.HasValueFormatOption(vrIncludeFieldValues);
  const bool complex =
      stream.HasValueFormatOption(vrAllowComplexFieldFormatting) && isParagraphValue() && !lacksPageCount_;
  const void* bytes = nullptr;
  if (withValues && !lacksPageCount_)
    if (auto e = valueBytes(bytes)) return e;

  const uint16_t tag = complex ? (cell ? kParagraphsInCellTag : kParagraphsTag)
                       : cell  ? kValueInCellTag
                               : kValueTag;
  // Values may be long. Then the length of the record has four bytes instead of two.
  if (auto e = stream.BeginRecord(tag, kPageRecordVersion, withValues ? 4 : 2)) return e;
  if (auto e = SaveCommon(stream, offset)) return e;
  if (auto e = complex ? saveLineNumbers(stream) : saveValueText(stream, bytes != nullptr)) return e;
  if (auto e = saveCellPlace(stream, cell)) return e;
  if (auto e = saveTexts(stream)) return e;
  if (complex) {
    if (auto e = stream.WriteCompactLong(0)) return e;
    if (auto e = stream.WriteByte(bytes != nullptr)) return e;
  }
  if (bytes)
    if (auto e = stream.WriteValue(valueType_, bytes)) return e;
  if (auto e = stream.EndRecord()) return e;
  return complex ? saveLines(stream, cell.has_value(), /*endLengthSize=*/4) : 0;
}

std::vector<std::string> PFFormattedFieldObject::textsOf(const FLValueFormat* value) const {
  std::vector<std::string> texts;
  if (!IsVisible()) return texts;
  if (lacksPageCount_) return {""};
  if (value) {
    for (size_t i = 0; i < value->Lines.size(); ++i) texts.emplace_back(value->GetLine(i));
    if (texts.empty()) texts.push_back(value->Text);
  } else if (paragraphs_) {
    const LineRange shown = GetShownLines();
    uint32_t line = 0;
    for (auto& paragraph : *paragraphs_)
      for (uint32_t i = 0; i < paragraph->GetLineCount() && line < shown.limit; ++i, ++line)
        if (line >= shown.first)
          texts.push_back(std::string(line == shown.first ? markOfFirstLine(*paragraph, i) : "") +
                          textOfLine(*paragraph, i));
  }
  return texts;
}

ErrorCode PFFormattedFieldObject::saveValueText(PageContentWriter& stream, bool withValue) const {
  static const FLValueFormat none;
  const FLValueFormat& text = valueText_ && !lacksPageCount_ ? *valueText_ : none;
  const std::vector<std::string> lines =
      textsOf(wholeValue_ && stream.keepsTexts ? wholeValue_.get() : GetValueText());
  if (lines.size() > UINT16_MAX) return QMSetError(error::notSupported);
  const bool number = IsNumericType(valueType_) && IsVisible();
  const bool neverClipped =
      number && !(valueType_ == FieldType::Currency ? fieldFormat_->currency : fieldFormat_->number)
                     ->allowFieldClipping;
  // 1: the default character set.
  const uint8_t charSet = fontColour_ && fontColour_->font ? fontColour_->font->GetCharSet() : 1;

  if (auto e = stream.WriteCompactShort(stream.GetFieldFormatIndex(GetReportObject(), fieldFormat_.get())))
    return e;
  if (auto e = stream.WriteCompactShort(fontColour_ ? stream.LookupObjectIndex(*fontColour_) : -1)) return e;
  if (auto e = stream.WriteWord(uint16_t(lines.size()))) return e;
  if (auto e = stream.WriteByte(uint8_t((valueText_ && text.LeadingFixedInside ? kLeadingInside : 0) |
                                        (valueText_ && text.TrailingFixedInside ? kTrailingInside : 0) |
                                        (number ? kNumber : 0) | (withValue ? kHasValue : 0) |
                                        (neverClipped ? kNeverClipped : 0))))
    return e;
  if (number)
    for (const std::string* decoration :
         {&text.Leading, &text.ReserveLeading, &text.Trailing, &text.ReserveTrailing, &text.LeadingFixed,
          &text.ReserveLeadingFixed, &text.TrailingFixed, &text.ReserveTrailingFixed, &none.Text, &none.Text})
      if (auto e = stream.WriteStringInCharset(*decoration, charSet)) return e;
  for (const std::string& line : lines)
    if (auto e = stream.WriteStringInCharset(line, charSet)) return e;
  return 0;
}

}  // namespace vr
