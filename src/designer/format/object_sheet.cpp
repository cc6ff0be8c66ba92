#include "designer/format/object_sheet.h"

#include "designer/format/format_changes.h"
#include "framework/app/message.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/objects/report_object.h"
#include "text_ids.h"

namespace vr {
namespace {

// What the sheet has applied cannot be taken back, and neither can what came before it.
struct FormatChangeCommand : QMCommand {
  using QMCommand::QMCommand;
  bool BlocksUndo() const override { return false; }
  ErrorCode Do() override { return 0; }
};

}  // namespace

FormulaOwner formulasOf(RDReportObject& object) {
  return {&object.GetReportDefinition()->GetFieldManager(), object.GetFieldDefinition(), &object};
}

VObjectPropertySheet::VObjectPropertySheet(CWnd* parent, RDReportObject& object, FormatTab start)
    : VObjectPropertySheet(parent, &object, MakeObjectSample(object), formulasOf(object), start) {
  Add(common_, FormatTab::Common);
  Add(border_, FormatTab::Border);
  Add(hyperlink_, FormatTab::Hyperlink);
}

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
  Add(static_cast<QMPropertyPage&>(page), tab);
}

void VObjectPropertySheet::Add(QMPropertyPage& page, FormatTab tab) {
  AddPage(page);
  if (tab == start_) SetStartPage(page.templateId());
}

ErrorCode VObjectPropertySheet::ApplyChanges(bool& changed) {
  return ApplyObjectChanges(*object_, before_, sample_, changed);
}

std::unique_ptr<QMCommand> VObjectPropertySheet::AddChangeCommands() {
  bool changed = false;
  if (auto e = ApplyChanges(changed)) QMReportError(e);
  if (!changed) return nullptr;
  RDReportDocument& document = *object_->GetReportDefinition()->GetDocument();
  document.SetModified(true);
  return std::make_unique<FormatChangeCommand>(document);
}

}  // namespace vr
