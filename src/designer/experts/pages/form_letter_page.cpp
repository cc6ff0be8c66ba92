/*
 * Lets the user write the text of each section in an editor window and embed fields from a tree.
 * The combo box chooses the section, and showSection attaches the editor to its text object, which
 * it creates if there is none. While the editor is at work its engine document is ahead of the
 * object's paragraphs, so these are synchronized before they are saved, formatted or counted.
 * Every change of the text ends in tellFinish, which tells the sheet whether the expert can
 * finish.
 */
#include <algorithm>

#include "designer/common/browse_field.h"
#include "designer/common/field_values.h"
#include "designer/dragging/drag_drop_tree.h"
#include "designer/experts/expert_pages.h"
#include "designer/experts/pages/section_contents.h"
#include "designer/experts/pages/selected_field.h"
#include "designer/experts/pages/text_file.h"
#include "designer/fields/field_tree_filler.h"
#include "designer/format/text/selected_text_sheet.h"
#include "designer/text/text_edit_window.h"
#include "dialogs/form-letter.h"
#include "framework/app/message.h"
#include "framework/choosers/preview_file_dialog.h"
#include "platform/window/style.h"
#include "report/definition/report_definition.h"
#include "report/text/text_object.h"
#include "text_ids.h"

namespace vr {
namespace {

// The step "Form Letter": the text of each section, with fields in it.
class VFormLetterTextPage : public VWizardPageDialog {
 public:
  VFormLetterTextPage(CWnd* expert, ReportExpertInfo&);

 private:
  using enum formLetterTextPage::Id;

  bool OnInitDialog() override;
  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;

  void showSection();
  void tellFinish();
  void showFailure(ErrorCode);  // if it is one
  void addField();
  void format();
  void importText();

  ReportExpertInfo& settings_;
  RDReportDefinition& report_;
  // In the order of the rows in the combo box, whose selected row is the index.
  std::vector<ExpertSectionContent*> contents_;
  // Null while no text can be edited; UpdateControls and addField test for that. The page does not
  // own it.
  RDTextObject* text_ = nullptr;  // of the section that is shown
  // Built from report_, which therefore has to be declared above it.
  RDTextEditWnd window_{report_};
  VFieldTreeFiller filler_{FieldListing::All, {.parameters = true, .cubeFields = true}};
  VDragDropTree tree_{filler_};
};

VFormLetterTextPage::VFormLetterTextPage(CWnd* expert, ReportExpertInfo& settings)
    : VWizardPageDialog(kTemplate, expert), settings_(settings), report_(settings.GetReportDefinition()) {
  filler_.SetReport(&report_.GetFieldManager());
  window_.SetExpertInfo({
      .textChanged = [this] { tellFinish(); },
      .fieldsOf =
          [](intptr_t dropped) {
            // The window passes the dropped items on as a plain number, which has to be the
            // address of such an array. Items without a field are left out.
            std::vector<RDFieldDefinition*> fields;
            for (VFieldListItem* item : *reinterpret_cast<const QMPtrArray<VFieldListItem>*>(dropped))
              if (RDFieldDefinition* field = item->GetField()) fields.push_back(field);
            return fields;
          },
  });
}

bool VFormLetterTextPage::OnInitDialog() {
  contents_ = ListSectionContents(control<CComboBox>(kSection), settings_);
  tree_.SubclassDlgItem(kFields, *this);
  showFailure(filler_.Fill(tree_));
  if (window_.CreateEx(WS_EX_CLIENTEDGE, "", "", WS_CHILD | WS_VISIBLE | WS_TABSTOP, {}, this, 0))
    PlaceOver(kText, window_);
  const bool focusFree = VWizardPageDialog::OnInitDialog();
  // Needs the filled combo box, contents_ and the editor window, so it comes after all of them.
  showSection();
  return focusFree;
}

// The text is the expert's own from the start. Only the paragraphs are older while the window edits them.
void VFormLetterTextPage::DoDataExchange(CDataExchange& x) {
  VWizardPageDialog::DoDataExchange(x);
  if (x.save && text_) showFailure(text_->SyncParagraphsFromEngine());
}

void VFormLetterTextPage::UpdateControls() {
  const RDFieldDefinition* field = SelectedFieldOf(tree_);
  enable(kAdd, field && text_);
  enable(kBrowse, field && CanBrowseField(*field));
  enable({kDelete, kFormat, kImport}, text_);
  tellFinish();
}

intptr_t VFormLetterTextPage::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kSection, CBN_SELCHANGE): showSection(); return 0;
    case command(kAdd):
    case QM_TREE_DOUBLE_CLICK: addField(); return 0;
    case command(kBrowse):
      if (RDFieldDefinition* field = SelectedFieldOf(tree_)) BrowseFieldData(this, *field);
      return 0;
    case command(kDelete):
      window_.DeleteSelection();
      // The button has taken the focus; giving it back lets the user go on typing.
      window_.SetFocus();
      return 0;
    case command(kFormat): format(); return 0;
    case command(kImport): importText(); return 0;
  }
  return VWizardPageDialog::OnMessage(m);
}

void VFormLetterTextPage::showFailure(ErrorCode failure) {
  if (failure) QMReportError(failure, this);
}

void VFormLetterTextPage::showSection() {
  // The window lets go of the old text first. If the new one cannot be shown, it does not go on
  // editing a section that the combo box no longer names.
  showFailure(window_.SetTextObject(nullptr));
  // A row has to be selected here, since the index is not checked.
  ExpertSectionContent& content = *contents_[size_t(selectedRow(kSection))];
  // A section gets its text object when it is first shown. Whichever section it is, the object is
  // created for the report's detail section.
  text_ = content.text ? content.text.get() : content.CreateTextObject(*report_.GetSection(AreaKind::Detail));
  // If no object could be made, the reason is in the current error. Either failure leaves text_
  // null, so that nothing is edited or saved through it.
  if (const ErrorCode failure = text_ ? window_.SetTextObject(text_) : QMGetCurrentError().code()) {
    text_ = nullptr;
    showFailure(failure);
  }
}

// The settings count the characters of the paragraphs. So these are read back from the editor when the first
// character is typed, and when the last one goes.
void VFormLetterTextPage::tellFinish() {
  // At the first character the engine has 1 and the paragraphs 0, so they are synchronized. At the
  // second it is 2 against 1, both above zero, and the cost is spared. When all is deleted, 0
  // against 1 synchronizes again.
  const bool isWritten = text_ && text_->GetEngineDocument()->GetTextSize() > 0;
  if (text_ && isWritten != (text_->GetCharacterCount() > 0)) showFailure(text_->SyncParagraphsFromEngine());
  // IsComplete depends on the count of characters, so it is asked after the synchronization.
  SendWizardCommand(GetParent(), settings_.IsComplete());
}

void VFormLetterTextPage::addField() {
  RDFieldDefinition* field = SelectedFieldOf(tree_);
  if (!field || !text_) return;
  showFailure(window_.InsertEmbeddedField(*field));
  window_.SetFocus();
}

void VFormLetterTextPage::format() {
  // The sheet is given the text object, whose paragraphs may be older than what the window shows.
  if (auto e = text_->SyncParagraphsFromEngine()) return showFailure(e);
  VTextFormatSheet sheet(this, *text_);
  if (sheet.DoModal() == IDOK && sheet.GetResult()) showFailure(sheet.ApplyToSelection());
  window_.Invalidate();
  window_.SetFocus();
}

// Each line of the file becomes a paragraph, whatever ends it.
void VFormLetterTextPage::importText() {
  QMPreviewFileDialog dialog(/*open=*/true, resourceText(textId::textExtension), {},
                             OFN_FILEMUSTEXIST | OFN_HIDEREADONLY, resourceText(textId::textFilter), this);
  if (dialog.DoModal() != IDOK) return;
  std::string file;
  if (auto e = ReadTextFile(dialog.GetPathName(), file)) return showFailure(e);
  std::string text;
  // Turns "a\r\nb\nc" into "a\rb\rc": a line feed behind a carriage return is dropped, and a lone
  // one becomes a carriage return. Empty lines survive, as "\n\n" gives two. Testing i first
  // avoids reading before the start of the file.
  for (size_t i = 0; i < file.size(); ++i)
    if (file[i] != '\n')
      text += file[i];
    else if (!i || file[i - 1] != '\r')
      text += '\r';
  // The text is built up in a temporary object of the same section. If SetText fails, nothing has
  // been inserted and the user's text is as it was.
  const std::unique_ptr<RDTextObject> imported = RDTextObject::makeTemporary(text_->GetSection());
  ErrorCode failure = imported->SetText(text);
  if (!failure) failure = window_.InsertParagraphs(*imported);
  showFailure(failure);
  window_.SetFocus();
}

}  // namespace

VWizardPageDialog* makeExpertFormLetterPage(CWnd* expert, ReportExpertInfo& settings) {
  return new VFormLetterTextPage(expert, settings);
}

}  // namespace vr
