// The caption that a subreport on demand shows in its place, and that of the tab in which it opens.
#include "formula/host.h"
#include "framework/base/text.h"
#include "output/formatting/objects/split_state.h"
#include "output/formatting/subreport/formatted_subreport.h"
#include "report/document/report_document.h"
#include "report/fields/formula_field.h"
#include "report/objects/object_format.h"
#include "report/objects/subreport_object.h"
#include "report/sources/record_reader.h"
#include "report/sources/subreport_source.h"
#include "report/text/line_runs.h"

namespace vr {
namespace {

// A caption without a formula stays as it is.
ErrorCode evaluateCaption(RDFormulaFieldDefinition* formula, const FormulaContext& context,
                          std::string& caption) {
  // A formula field with no text counts as no formula, so whatever the caller has put into caption
  // beforehand is its default.
  return formula && formula->HasText() ? formula->EvaluateToString(context, {}, caption) : ErrorCode();
}

}  // namespace

ErrorCode evaluateTabCaption(const RDSubreportObject& object, const FormulaContext& context,
                             std::string& caption) {
  // The member passed in may still hold the caption of an earlier formatting, and without a
  // formula evaluateCaption would leave that in place.
  caption.clear();
  if (auto e = evaluateCaption(object.GetPreviewTabCaptionFormula(), context, caption)) return e;
  QMString::Trim(caption);
  return 0;
}

ErrorCode evaluateOnDemandCaption(const RDSubreportObject& object, const FormulaContext& context,
                                  std::string& caption) {
  const RDReportDocument* document = object.GetSubreportDocument();
  // The name is set first as the default, which a formula then overwrites. Without a document the
  // default is empty.
  caption = document ? document->GetReportName() : "";
  return evaluateCaption(object.GetOnDemandCaptionFormula(), context, caption);
}

PFFormattedSubreportCaption::PFFormattedSubreportCaption(RDSubreportObject& object,
                                                         PFFormattedSection* section)
    : OfSubreport(object, section) {}

RDSubreportObject& PFFormattedSubreportCaption::subreport() const {
  return static_cast<RDSubreportObject&>(GetReportObject());
}

ErrorCode PFFormattedSubreportCaption::Format(bool&, const FormatRequest& request) {
  continued_ = false;
  const ErrorCode failure = guarded([&] { return format(request); });
  return withCause(error::subreportNotFormatted, failure);
}

ErrorCode PFFormattedSubreportCaption::format(const FormatRequest& request) {
  const FormulaContext context{&request.reader};
  if (auto e = ResolveFormats(context)) return e;
  if (auto e = subreport().GetFontColour()->Evaluate(context, fontColour_)) return e;
  takeDesignBounds();
  const PFSplitState* before = resumedFrom(request.pageStateIn);
  const bool hasText = takeUp(before);
  if (!IsVisible()) return 0;
  // A piece that goes on from the page before takes the values its first piece began with. The
  // reader has moved on since, and a view opened from the second piece would otherwise begin with
  // different values than one opened from the first.
  if (before) {
    sharedAtStart_ = before->sharedAtStart;
  } else {
    if (auto e = request.reader.EvaluateVariables(sharedAtStart_, FLValueSetKind::SharedOnly)) return e;
    if (sharedAtStart_->HasNoValues()) sharedAtStart_ = nullptr;
  }
  if (auto e = evaluateTabCaption(subreport(), context, tabCaption_)) return e;
  // Links that fail are asked again by who opens the subreport, and gets the failure.
  const DSReportParameters* run = request.formatter ? request.formatter->GetParameters() : nullptr;
  if (run && UpdateSubreportParameters(subreport(), *run, request.reader, linked_)) {
    // Null is what makes openSubreport ask the links again. The error is cleared because the page
    // goes on without the values, and this method still returns success.
    linked_ = nullptr;
    QMClearError();
  }
  // Evaluated even if there is no text to lay out, because textOnPage falls back on caption_ when
  // there are no lines.
  if (auto e = evaluateOnDemandCaption(subreport(), context, caption_)) return e;

  if (hasText) {
    // Paragraphs that are already there stay, with the text and font they were made with. New ones
    // get a single paragraph with a single element, and textOnPage relies on that when it reads
    // element 0 of paragraph 0.
    if (!paragraphs_) {
      ParagraphFormat paragraph;
      // An alignment of 0 means that none was chosen, and the caption is then centred.
      paragraph.alignment = format_->horAlignment ? format_->horAlignment : int32_t(vrHorCenterAlign);
      paragraphs_ = makeRef<RDParagraphArray>();
      paragraphs_->Add(std::make_unique<RDParagraph>(&GetReportObject(), paragraph))
          .AddElement(makeRef<RDTextElement>(caption_, fontColour_->font.get(), fontColour_->colour));
    }
    layOutParagraphs();
  }
  continueIfTooHigh(request);
  return 0;
}

// Hands the shared variables to the next piece, which reads them back in format instead of
// evaluating them at its own moment.
void PFFormattedSubreportCaption::describeRest(PFSplitState& state) const {
  PFFormattedLinesObject::describeRest(state);
  state.sharedAtStart = sharedAtStart_;
}

}  // namespace vr
