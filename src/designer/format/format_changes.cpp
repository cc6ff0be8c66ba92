/*
 * Turns the difference between two samples, one from before the editing and one from after it,
 * into commands that make the same change to a report object. Objects and borders start from a
 * copy of their own format, which takeChanges updates, and a command is added only if that changed
 * something. The functions append to the caller's list, which MakeFormatCommand then wraps into a
 * single command.
 */
#include "designer/format/format_changes.h"

#include <algorithm>

#include "designer/format/field_sheets.h"
#include "designer/format/text/text_sheet.h"
#include "report/commands/formats/font_commands.h"
#include "report/commands/formats/look_commands.h"
#include "report/commands/formats/several_objects.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/objects/field_object.h"
#include "report/text/text_object.h"
#include "text_ids.h"

namespace vr {

bool isSameFormat(const RDFieldFormat& one, const RDFieldFormat& other) {
  return isSameFormat(one.common, other.common) && isSameFormat(one.number, other.number) &&
         isSameFormat(one.currency, other.currency) && isSameFormat(one.boolean, other.boolean) &&
         isSameFormat(one.date, other.date) && isSameFormat(one.time, other.time) &&
         isSameFormat(one.dateTime, other.dateTime) && isSameFormat(one.string, other.string);
}

bool isSameFormat(const RDFontColour& one, const RDFontColour& other) {
  if (!(*one.values() == *other.values())) return false;
  // Steps through the enumerators by number, so it relies on Colour to Face being contiguous.
  for (auto a = FontAttribute::Colour; a <= FontAttribute::Face; a = FontAttribute(int(a) + 1))
    if (!isSameFormula(one.GetFormula(a), other.GetFormula(a))) return false;
  return true;
}

std::unique_ptr<QMCommand> MakeFormatCommand(RDReportDocument& report, FormatCommands commands) {
  if (commands.empty()) return nullptr;
  auto all = std::make_unique<SeveralObjectsCommand>(report, textId::changeFormat);
  for (std::unique_ptr<QMCommand>& command : commands) all->Add(std::move(command));
  return all;
}

// A field has them in its format.
static TextOptions textOptionsOf(const FormatSample& sample) {
  // The option for blank lines is left at its default here. Between two samples of fields it
  // therefore never differs, and the text keeps its own.
  if (sample.field)
    return {.suppressIfDuplicated = sample.field->common->suppressIfDuplicated,
            .maxNumberOfLines = sample.field->string->maxNumberOfLines};
  return {sample.suppressIfDuplicated, sample.suppressEmbeddedFieldBlankLines, sample.maxNumberOfLines};
}

static void addTextChanges(const RDTextObject& text, const FormatSample& before, const FormatSample& now,
                           FormatCommands& commands) {
  RDReportDocument& report = *text.GetReportDefinition()->GetDocument();
  // The object's format has it too, but each paragraph may have another one.
  const int32_t alignment = now.object->horAlignment;
  const bool isChosen = FormatSample::Chosen::has(now.chosen.object, ObjectAttribute::HorAlignment);
  const auto hasIt = [&](const auto& paragraph) {
    return paragraph->GetFormat().alignment == alignment;
  };
  // Choosing the alignment that the sample shows already makes no difference between before and
  // now, yet it must still reach paragraphs that are aligned otherwise; isChosen covers that. If
  // all paragraphs have it, or there are none, no command is made.
  if ((isChosen || alignment != before.object->horAlignment) &&
      !std::ranges::all_of(text.GetParagraphs(), hasIt))
    commands.push_back(std::make_unique<ChangeTextFormatCommand>(report, text, VRAlignment(alignment)));

  const TextOptions was = textOptionsOf(before), is = textOptionsOf(now), own = TextOptions::of(text);
  TextOptions options = own;
  // Starts from the text's own options and replaces only what was changed or chosen. If the limit
  // of lines went from 0 to 3, a text with 5 gets 3; if it was 3 before and after, the text keeps
  // 5 unless the limit was chosen.
  const auto take = [&](auto member, bool isChosen = false) {
    if (isChosen || is.*member != was.*member) options.*member = is.*member;
  };
  take(&TextOptions::suppressIfDuplicated,
       FormatSample::Chosen::has(now.chosen.common, CommonAttribute::SuppressIfDuplicated));
  take(&TextOptions::suppressEmbeddedFieldBlankLines);
  take(&TextOptions::maxNumberOfLines,
       FormatSample::Chosen::has(now.chosen.string, StringAttribute::MaxNumberOfLines));
  if (options != own) commands.push_back(std::make_unique<ChangeTextOptionsCommand>(report, text, options));
}

void AddObjectChanges(const RDReportObject& object, const FormatSample& before, const FormatSample& now,
                      FormatCommands& commands) {
  RDReportDocument& report = *object.GetReportDefinition()->GetDocument();
  RDReportObjectFormat format = *object.GetObjectFormat();
  if (takeChanges(format, before.object, now.object, now.chosen.object)) {
    // Runs after takeChanges, which has copied the new formula to the format by now. A formula
    // that was removed needs nothing more.
    const RDFormulaFieldDefinition* hyperlink = now.object.GetFormula(ObjectAttribute::Hyperlink);
    if (hyperlink && !isSameFormula(hyperlink, before.object.GetFormula(ObjectAttribute::Hyperlink)))
      LinkToOwnValue(object, *hyperlink, format);
    // Needed for other objects too: one that can grow and takes only the rotation from the sample
    // would otherwise end up with both.
    if (format->rotation && format->canGrow) format.edit().canGrow = false;  // as the Common page has it
    commands.push_back(std::make_unique<ChangeObjectFormatCommand>(report, object, format));
  }
  // Stands outside the branch above, because paragraphs and text options can need a change even
  // when the object's format has the new values already.
  if (const auto* text = dynamic_cast<const RDTextObject*>(&object))
    addTextChanges(*text, before, now, commands);
  RDAdornmentType border = *object.GetAdornment();
  if (takeChanges(border, before.border, now.border, now.chosen.border))
    commands.push_back(std::make_unique<ChangeAdornmentCommand>(report, object, border));
}

void AddAllChanges(const RDReportObject& object, const FormatSample& before, const FormatSample& now,
                   FormatCommands& commands) {
  AddObjectChanges(object, before, now, commands);
  // Not the static addTextChanges, which AddObjectChanges has already run for this text.
  if (const auto* text = dynamic_cast<const RDTextObject*>(&object))
    AddTextChanges(*text, before, now, commands);
  if (const auto* field = dynamic_cast<const RDFieldObject*>(&object))
    AddFieldChanges(*field, before, now, commands);
}

}  // namespace vr
