#include "designer/format/format_changes.h"

#include <algorithm>

#include "designer/format/format_sample.h"
#include "report/commands/formats/look_commands.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/text/text_object.h"

namespace vr {

bool isSameFormat(const RDFieldFormat& one, const RDFieldFormat& other) {
  return isSameFormat(one.common, other.common) && isSameFormat(one.number, other.number) &&
         isSameFormat(one.currency, other.currency) && isSameFormat(one.boolean, other.boolean) &&
         isSameFormat(one.date, other.date) && isSameFormat(one.time, other.time) &&
         isSameFormat(one.dateTime, other.dateTime) && isSameFormat(one.string, other.string);
}

bool isSameFormat(const RDFontColour& one, const RDFontColour& other) {
  if (!(*one.values() == *other.values())) return false;
  for (auto a = FontAttribute::Colour; a <= FontAttribute::Face; a = FontAttribute(int(a) + 1))
    if (!isSameFormula(one.GetFormula(a), other.GetFormula(a))) return false;
  return true;
}

static ErrorCode applyBorder(RDReportObject& object, const RDAdornmentType& border) {
  RDAdornmentType formulas = border;
  formulas.SetValues(**object.GetAdornment());
  if (auto e = object.SetAdornment(formulas)) return e;
  return ChangeAdornmentCommand(*object.GetReportDefinition()->GetDocument(), object, *border).Do();
}

static void applyTextChanges(RDTextObject& text, const FormatSample& before, const FormatSample& now,
                             bool& changed) {
  // The object's format has it too, but each paragraph may have another one.
  const int32_t alignment = now.object->horAlignment;
  const bool isChosen = FormatSample::Chosen::has(now.chosen.object, ObjectAttribute::HorAlignment);
  const auto hasIt = [&](const auto& paragraph) {
    return paragraph->GetFormat().alignment == alignment;
  };
  if ((isChosen || alignment != before.object->horAlignment) &&
      !std::ranges::all_of(text.GetParagraphs(), hasIt)) {
    text.GetReportDefinition()->SetTextAlignment(text, VRAlignment(alignment));
    changed = true;
  }
  const auto take = [&](auto FormatSample::*member, const auto& set) {
    if (now.*member == before.*member) return;
    set(now.*member);
    changed = true;
  };
  take(&FormatSample::suppressIfDuplicated, [&](bool on) { text.SetSuppressIfDuplicated(on); });
  take(&FormatSample::suppressEmbeddedFieldBlankLines,
       [&](bool on) { text.suppressEmbeddedFieldBlankLines = on; });
  const bool isLimitMeant = FormatSample::Chosen::has(now.chosen.string, StringAttribute::MaxNumberOfLines) ||
                            now.maxNumberOfLines != before.maxNumberOfLines;
  if (isLimitMeant && text.GetMaxNumberOfLines() != now.maxNumberOfLines) {
    text.SetMaxNumberOfLines(now.maxNumberOfLines);
    changed = true;
  }
  if (now.object->rotation != before.object->rotation) text.InvalidateLayout();
}

ErrorCode ApplyObjectChanges(RDReportObject& object, const FormatSample& before, const FormatSample& now,
                             bool& changed) {
  RDReportObjectFormat format = *object.GetObjectFormat();
  if (takeChanges(format, before.object, now.object, now.chosen.object)) {
    changed = true;
    if (format->rotation && format->canGrow) format.edit().canGrow = false;  // as the Common page has it
    if (auto e = object.GetReportDefinition()->SetObjectFormat(object, format)) return e;
  }
  if (auto* text = dynamic_cast<RDTextObject*>(&object)) applyTextChanges(*text, before, now, changed);
  RDAdornmentType border = *object.GetAdornment();
  if (!takeChanges(border, before.border, now.border, now.chosen.border)) return 0;
  changed = true;
  return applyBorder(object, border);
}

}  // namespace vr
