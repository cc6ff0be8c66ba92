/*
 * Keeps the one field that an editor works on, and finds others by name among those of the same
 * kind. A draft is a real field until Save puts one made by a command in its place, or DropDraft
 * removes it. Save, Select and CreateDraft all drop the old draft through DropDraft, so an editor
 * has no more than one.
 */
#include "designer/formula/editor_subject.h"

#include "report/commands/fields/kept_field.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"

namespace vr {

FormulaEditorSubject::FormulaEditorSubject(RDFieldDefinition& field, bool isDraft,
                                           const FormulaEditorTexts& t, FormulaEditorOptions& o)
    : texts(t),
      options(o),
      fields_(*field.GetFieldManager()),
      kind_(field.GetStorageKind()),
      isDraft_(isDraft) {
  field_.Set(&field);
}

RDReportDefinition& FormulaEditorSubject::report() const {
  return *fields_.GetReportDefinition();
}

RDReportDocument& FormulaEditorSubject::document() const {
  return *report().GetDocument();
}

std::string FormulaEditorSubject::GetName() const {
  return field_ ? field_->GetName() : std::string();
}

void FormulaEditorSubject::ShowError(const QMErrorInfoPtr& failure, CWnd* parent) const {
  QMReportError(QMSetCurrentError(failure), parent);
}

// The command makes a field of its own in place of a draft.
ErrorCode FormulaEditorSubject::Save(const FormulaText& text) {
  if (!field_) return QMSetError(error::notSupported);
  if (!isDraft_) return document().ConfirmAndSubmitCommand(makeEditCommand(text));
  const std::string name = GetName();
  // The command is built while the draft exists but submitted after the draft is gone, since both
  // fields have the same name.
  std::unique_ptr<QMCommand> command = makeNewCommand(name, text);
  DropDraft();
  if (document().ConfirmAndSubmitCommand(std::move(command))) {
    // CreateDraft can set an error of its own, so the command's failure is kept and made current
    // again.
    const QMErrorInfoPtr failure = QMGetCurrentError();
    static_cast<void>(CreateDraft(name));
    return QMSetCurrentError(failure);
  }
  Select(name);
  return 0;
}

// ---- Others

std::vector<std::string> FormulaEditorSubject::GetNames() const {
  std::vector<std::string> names;
  for (const RDFieldDefinition* field : fields_.GetFields(kind_))
    if (isNamed(*field)) names.push_back(field->GetName());
  return names;
}

bool FormulaEditorSubject::isNamed(const RDFieldDefinition& field) const {
  return findNamedField(report(), kind_, field.GetName()) == &field;
}

void FormulaEditorSubject::Select(std::string_view name) {
  RDFieldDefinition* chosen = findNamedField(report(), kind_, name);
  // Choosing the draft itself keeps it. An unknown name gives null, and then no field is edited.
  if (chosen != field_.get()) DropDraft();
  field_.Set(chosen);
}

std::optional<std::string> FormulaEditorSubject::FindName(std::string_view name) const {
  const RDFieldDefinition* field = findNamedField(report(), kind_, name);
  return field ? std::optional(field->GetName()) : std::nullopt;
}

ErrorCode FormulaEditorSubject::CreateDraft(const std::string& name) {
  if (!canStandInBraces(name) || FindName(name)) return QMSetError(error::invalidName);
  RDFieldDefinition* draft = nullptr;
  // The new field is made before the old draft goes, so a failure leaves the edited field as it
  // was.
  if (auto e = create(name, draft)) return e;
  DropDraft();
  field_.Set(draft);
  isDraft_ = true;
  return 0;
}

void FormulaEditorSubject::DropDraft() {
  // The flag is cleared in any case, so a second call removes nothing.
  if (std::exchange(isDraft_, false) && field_) removeNamedField(*field_);
}

}  // namespace vr
