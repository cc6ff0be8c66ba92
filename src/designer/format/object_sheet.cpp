/*
 * Runs the sheet on a sample that its pages edit in place, next to a constant copy from the start.
 * When the changes are asked for, the two are compared and the differences become commands, which
 * are joined into one.
 */
#include "designer/format/object_sheet.h"

#include "framework/app/message.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/objects/report_object.h"
#include "text_ids.h"

namespace vr {

FormulaOwner formulasOf(RDReportObject& object) {
  return {&object.GetReportDefinition()->GetFieldManager(), object.GetFieldDefinition(), &object};
}

VObjectPropertySheet::VObjectPropertySheet(CWnd* parent, RDReportObject& object, FormatTab start)
    : VObjectPropertySheet(parent, &object, MakeObjectSample(object), formulasOf(object), start) {
  Add(common_, FormatTab::Common);
  Add(border_, FormatTab::Border);
  Add(hyperlink_, FormatTab::Hyperlink);
}

// `before_` copies the sample and `sample_` then takes it by move. This relies on `before_` being
// declared first in the class, because members are initialised in that order.
VObjectPropertySheet::VObjectPropertySheet(CWnd* parent, RDReportObject* object, FormatSample sample,
                                           const FormulaOwner& owner, FormatTab start)
    : QMPropertySheet(uint16_t(textId::formatEditor), parent),
      object_(object),
      before_(sample),
      sample_(std::move(sample)),
      owner_(owner),
      start_(start) {
  ShowApplyButton(false);
}

void VObjectPropertySheet::Add(VFormatPage& page, FormatTab tab) {
  page.Init(sample_, owner_);
  // The cast selects the overload for plain pages; without it this function would call itself
  // without end.
  Add(static_cast<QMPropertyPage&>(page), tab);
}

void VObjectPropertySheet::Add(QMPropertyPage& page, FormatTab tab) {
  AddPage(page);
  if (tab == start_) SetStartPage(page.templateId());
}

// Needs an object. A derived sheet that is opened without one has to override this and
// AddChangeCommands.
void VObjectPropertySheet::CollectChanges(FormatCommands& commands) const {
  AddObjectChanges(*object_, before_, sample_, commands);
}

std::unique_ptr<QMCommand> VObjectPropertySheet::AddChangeCommands() {
  FormatCommands commands;
  // If collecting fails halfway, the commands gathered so far are dropped, so the object never
  // gets just a part of the changes.
  if (auto e = guarded([&] { CollectChanges(commands); })) {
    QMReportError(e);
    return nullptr;
  }
  return MakeFormatCommand(*object_->GetReportDefinition()->GetDocument(), std::move(commands));
}

}  // namespace vr
