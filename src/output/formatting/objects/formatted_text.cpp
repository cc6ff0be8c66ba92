// A text in the content of a page. The lines of a plain one stand once, with the report's objects.
//
//   51 { common, first line from 1, last line, tool tip, second text, height of the lines before, 0, name }
//   49 { the same, with height 0 }   lines   50
//
// In a cell they are 61, 59 and 60, and row and column stand before the tool tip.
#include "output/formatting/objects/formatted_text.h"

#include "formula/host.h"
#include "framework/base/text.h"
#include "output/formatting/objects/page_content_writer.h"
#include "output/formatting/objects/split_state.h"
#include "report/objects/object_format.h"
#include "report/text/line_runs.h"
#include "report/text/text_object.h"
#include "report/text/value_source.h"

namespace vr {
namespace {

constexpr uint16_t kLinesTag = 49, kPlainTag = 51, kLinesInCellTag = 59, kPlainInCellTag = 61;

}  // namespace

// A text without fields is the same for all records, unless a format event gives some of them another one. So
// it is a duplicate for all but the first record of a page. Those of a grid name its rows, columns and
// members, and always stand there.
ErrorCode RDTextObject::CreateFormattedObject(std::unique_ptr<PFFormattedObject>& result,
                                              DSRecordReader& reader) {
  if (IsInGridSectionHeading()) {
    result = std::make_unique<PFFormattedResolvedTextObject>(*this);
    return 0;
  }
  auto formatted = std::make_unique<PFFormattedTextObject>(*this);
  if (GetSuppressIfDuplicated() && !reader.firstOnPage && !MayDifferFromLast()) formatted->Suppress();
  result = std::move(formatted);
  return 0;
}

ErrorCode RDTextObjectInCrossTab::CreateFormattedObject(std::unique_ptr<PFFormattedObject>& result,
                                                        DSRecordReader&) {
  result = std::make_unique<PFFormattedTextObjectInCrossTab>(*this);
  return 0;
}

PFFormattedTextObject::PFFormattedTextObject(RDTextObject& object, PFFormattedSection* section)
    : PFFormattedLinesObject(object, section) {}

RDTextObject& PFFormattedTextObject::textObject() const {
  return static_cast<RDTextObject&>(GetReportObject());
}

// ---- Formatting

ErrorCode PFFormattedTextObject::Format(bool&, const FormatRequest& request) {
  continued_ = false;
  const ErrorCode failure = guarded([&] { return format(request); });
  return withCause(error::textNotMeasured, failure);
}

ErrorCode PFFormattedTextObject::format(const FormatRequest& request) {
  FormulaContext context{&request.reader};
  FLNamedValues cell;
  if (auto e = describeRecord(context, cell)) return e;
  if (auto e = ResolveFormats(context)) return e;
  takeDesignBounds();
  const RDTextObject& text = textObject();
  alignment_ = text.GetAlignmentOverride();
  plain_ = !HasResolvedText() && !resolvedText() && !text.GetFontColourOverride() && !alignment_ &&
           !text.HasFieldElements();

  const bool hasText = takeUp(resumedFrom(request.pageStateIn));
  if (!IsVisible()) return 0;
  if (hasText) {
    if (!paragraphs_)
      if (auto e = buildParagraphs(context)) return e;
    auto layOut = [&] {
      layOutParagraphs();
    };
    layOut();
    growIfTurned(request, std::ref(layOut));
    if (canGrow() && !isRotated() && text.GetMaxNumberOfLines())  // then it may also shrink
      size_.cy = toTwips(int64_t(heightOfLines(countLines())) + verticalInsets());
    plain_ = plain_ && hasLinesOfDesign();
  }
  continueIfTooHigh(request);
  return 0;
}

// Formulas, a format event and a turned text that has grown break other lines.
bool PFFormattedTextObject::hasLinesOfDesign() const {
  const RDTextObject& text = textObject();
  const RDReportObjectFormat& design = *text.GetObjectFormat();
  return !text.HasEventLayout() && text.GetMaxNumberOfLines() == text.GetStoredMaxNumberOfLines() &&
         format_->rotation == design->rotation && format_->canGrow == design->canGrow &&
         (!isRotated() || size_ == text.GetSize());
}

const std::string* PFFormattedTextObject::resolvedText() const {
  const std::optional<std::string>& text = textObject().GetResolvedText();
  return text ? &*text : nullptr;
}

ErrorCode PFFormattedTextObject::buildParagraphs(const FormulaContext& context) {
  const RDFontColour* look = textObject().GetFontColourOverride();
  if (const std::string* text = resolvedText()) {
    paragraphs_ = textObject().BuildResolvedParagraphs(*text, look);
    return 0;
  }
  CurrentRecordValues values(*context.reader);
  return textObject().BuildFormattedParagraphs({values, context, look}, paragraphs_);
}

bool PFFormattedTextObject::HasEmptyContent() const {
  return IsBlank() || (paragraphs_ && QMIsAllWhiteSpace(paragraphs_->GetText()));
}

uint32_t PFFormattedTextObject::mostLines() const {
  return textObject().GetMaxNumberOfLines();
}

ErrorCode PFFormattedTextObject::Relayout(Size size) {
  if (size == size_) return 0;
  plain_ = false;  // its lines are no longer those of the design
  return PFFormattedLinesObject::Relayout(size);
}

ErrorCode PFFormattedTextObject::Split(bool& kept, SplitRequest& request) {
  const Ref<RDParagraphArray> formatted = paragraphs_;
  const ErrorCode failure = PFFormattedLinesObject::Split(kept, request);
  if (paragraphs_ != formatted) plain_ = false;  // They end in "…" now, which those of the design do not.
  return failure;
}

void PFFormattedTextObject::FitToContent(QMDrawContext&) {
  if (IsVisible() && canGrow() && paragraphs_ && paragraphs_->GetTotalLineCount() == 1) narrowToLines();
}

// ---- Pages

void PFFormattedTextObject::RegisterResources(PageContentWriter& stream) {
  PFFormattedObject::RegisterResources(stream);
  registerFontsOf(textObject().GetParagraphs(), stream);
  if (paragraphs_) registerFontsOf(*paragraphs_, stream);
  if (whole_) registerFontsOf(*whole_, stream);
}

ErrorCode PFFormattedTextObject::save(PageContentWriter& stream, Point offset,
                                      std::optional<CellPlace> cell) const {
  if (!IsVisible()) return 0;
  const bool plain = plain_ && !(whole_ && stream.keepsTexts) && (!cell || IsTextInCrossTab());
  const uint16_t tag = plain ? (cell ? kPlainInCellTag : kPlainTag) : cell ? kLinesInCellTag : kLinesTag;
  if (auto e = stream.BeginRecord(tag, kPageRecordVersion, /*lengthSize=*/2)) return e;
  if (auto e = SaveCommon(stream, offset)) return e;
  if (auto e = saveLineNumbers(stream)) return e;
  if (auto e = saveCellPlace(stream, cell)) return e;
  if (auto e = saveTexts(stream)) return e;
  if (auto e = stream.WriteCompactLong(plain ? resumeOffset_ : 0)) return e;
  if (auto e = stream.WriteByte(0)) return e;
  if (auto e = stream.WriteStringInCharset(textObject().GetName())) return e;
  if (auto e = stream.EndRecord()) return e;
  return plain ? 0 : saveLines(stream, cell.has_value(), /*endLengthSize=*/0);
}

// ---- With a text of its own

ErrorCode PFFormattedResolvedTextObject::ResolveText(DSRecordReader& reader) {
  if (!source_) return 0;
  std::string text;
  if (auto e = source_->GetResolvedText(reader, text)) return e;
  ApplyText(std::move(text));
  return 0;
}

const std::string* PFFormattedResolvedTextObject::resolvedText() const {
  return text_ ? &*text_ : PFFormattedTextObject::resolvedText();
}

}  // namespace vr
