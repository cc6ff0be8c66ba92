/*
 * Puts the list of sections beside the pages that edit the current line, and turns the result into
 * one command. A click in the list reaches useList(), which changes sections_ and then calls
 * showLine() to bind the pages to the options now current, choose the pages that fit and refresh
 * the list. The pages share columns_ and report back through callbacks, which add or remove Layout
 * and enable OK. The report itself is only read; MakeCommand() collects the changes.
 */
#include "designer/sections/section_sheet.h"

#include "report/definition/report_definition.h"
#include "text_ids.h"

namespace vr {

// ---- The list

SectionListPanel::SectionListPanel(std::function<void(uint16_t)> whenUsed)
    : QMDialog(kTemplate), whenUsed_(std::move(whenUsed)) {}

bool SectionListPanel::OnInitDialog() {
  list_.SubclassDlgItem(kList, *this);
  return QMDialog::OnInitDialog();
}

void SectionListPanel::Show(const EditedSections& sections) {
  const std::vector<std::string> texts = sections.GetLineTexts();
  // The list is filled again only if a text differs. Choosing another line leaves the texts alone,
  // so then just the selection and the buttons change.
  bool isSame = int(texts.size()) == list_.GetCount();
  for (int i = 0; isSame && i < list_.GetCount(); ++i) isSame = list_.GetText(i) == texts[size_t(i)];
  if (!isSame) {
    list_.ResetContent();
    for (const std::string& text : texts) list_.AddString(text);
  }
  list_.SetCurSel(sections.GetCurrentLine());
  // The buttons guard the changes: EditedSections does not check again whether there is a section
  // to delete, merge or move.
  enable(kDelete, sections.CanDelete());
  enable(kMerge, sections.CanMerge());
  enable(kMoveUp, sections.CanMoveUp());
  enable(kMoveDown, sections.CanMoveDown());
}

intptr_t SectionListPanel::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kList, LBN_SELCHANGE):
    case command(kInsert):
    case command(kDelete):
    case command(kMerge):
    case command(kMoveUp):
    // A new choice in the list and a click on a button go the same way; the control's number tells
    // them apart.
    case command(kMoveDown): whenUsed_(m.control()); return 0;
  }
  return QMDialog::OnMessage(m);
}

// ---- The sheet

VFormatSectionSheet::VFormatSectionSheet(CWnd* parent, const RDReportDefinition& report,
                                         const RDSection* current)
    : QMPropertySheet(uint16_t(textId::sectionExpert), parent),
      report_(report),
      sections_(report, current),
      columns_{report.settings.kind != ReportKind::Columnar, report.settings.kind == ReportKind::Labels,
               report.settings.layout},
      list_([this](uint16_t control) { useList(control); }),
      common_({&report.GetFieldManager()}, columns_, [this] { choosePages(); }),
      color_({&report.GetFieldManager()}),
      layout_(report, columns_, [this] { updateOk(); }) {
  // Common is added first and never removed, so it keeps index 0, to which showLine() falls back.
  AddPage(common_);
  choosePages();
  common_.Show(sections_.GetOptions(), sections_.IsDetailArea());
}

bool VFormatSectionSheet::OnInitDialog() {
  QMPropertySheet::OnInitDialog();
  if (!list_.CreateChild(this)) return true;
  // The list stands to the left of all else.
  const int width = list_.GetWindowRectInParent().width();
  // With a list 200 wide, a tab control at 8 moves to 208, and the sheet grows by the same 200.
  // The list is placed only after that, because placeList() measures the moved tabs.
  for (CWnd* other : children())
    if (other != &list_) other->MoveWindow(other->GetWindowRectInParent().moved({width, 0}));
  Rect sheet = GetWindowRectInParent();
  sheet.right += width;
  MoveWindow(sheet);
  CenterWindow();  // Now that it has a place, it no longer opens over its parent.
  placeList();
  showLine();
  list_.FocusList();
  // False tells the dialog manager that the focus has been set already, here to the list.
  return false;
}

void VFormatSectionSheet::placeList() {
  const Rect tabs = control(AFX_IDC_TAB_CONTROL).GetWindowRectInParent();
  list_.MoveWindow({0, 0, tabs.left, tabs.bottom + tabs.top});  // as much room below the tabs as above
}

intptr_t VFormatSectionSheet::OnMessage(const Msg& m) {
  const intptr_t answer = QMPropertySheet::OnMessage(m);
  // The base class goes first so that the tabs are measured in their new place. A size message may
  // also come before the list exists.
  if (m.id == WM_SIZE && list_) placeList();
  return answer;
}

void VFormatSectionSheet::useList(uint16_t control) {
  switch (control) {
    case SectionListPanel::kList: sections_.SetCurrentLine(list_.GetChosenLine()); break;
    case SectionListPanel::kInsert: sections_.Insert(); break;
    case SectionListPanel::kDelete: sections_.Delete(); break;
    case SectionListPanel::kMerge: sections_.Merge(); break;
    case SectionListPanel::kMoveUp: sections_.MoveUp(); break;
    case SectionListPanel::kMoveDown: sections_.MoveDown(); break;
  }
  showLine();
  list_.FocusList();
}

void VFormatSectionSheet::showLine() {
  // Asked before the pages change, since choosePages() may remove the active one. If Color is
  // gone, its index is -1 and becomes 0, which is Common.
  const bool onColor = GetActivePage() == &color_;
  RDSectionOptions& options = sections_.GetOptions();
  common_.Show(options, sections_.IsDetailArea());
  color_.Show(options);
  choosePages();
  SetActivePage(onColor ? std::max(GetPageIndex(color_), 0) : 0);
  list_.Show(sections_);
}

// Color comes before Layout.
void VFormatSectionSheet::choosePages() {
  const bool hasColor = sections_.GetOptions().Applies(SectionOption::BackColor);
  const bool hasLayout = sections_.IsDetailArea() && columns_.on;
  // Pages are added at the end, so Layout must leave first if Color is to come before it: Common,
  // Layout becomes Common, then Common, Color, and at last Common, Color, Layout.
  if (!hasLayout || (hasColor && GetPageIndex(color_) < 0)) RemovePage(layout_);
  if (!hasColor) RemovePage(color_);
  if (hasColor) AddPage(color_);
  if (hasLayout) AddPage(layout_);
  updateOk();
}

// Labels need a size.
void VFormatSectionSheet::updateOk() {
  // The constructor gets here through choosePages() before there is a window, and then there is no
  // button to enable.
  if (*this) enable(IDOK, !columns_.fixed || (columns_.layout.width > 0 && columns_.layout.height > 0));
}

std::unique_ptr<QMCommand> VFormatSectionSheet::MakeCommand() {
  // This moves the layout out of columns_, and the next line empties sections_, so the sheet is of
  // no use for editing afterwards.
  SectionFormatting changes{.multipleColumns = columns_.on, .layout = std::move(columns_.layout)};
  sections_.TakeChanges(changes);
  const ReportSettings& settings = report_.settings;
  // Compared before the label names are cleared below, or a layout that nobody changed could look
  // new. A layout edited while the columns are switched off does not count.
  const bool isNewLayout = changes.multipleColumns && changes.layout != settings.layout;
  const bool wasOn = settings.kind != ReportKind::Columnar;
  // Without any change there is no command. Switching the columns on or off is a change even if
  // all else is the same.
  if (changes.actions.empty() && changes.items.empty() && !isNewLayout && changes.multipleColumns == wasOn)
    return nullptr;
  // The names are those of the labels that the layout came from.
  if (isNewLayout) changes.layout.labelName = changes.layout.labelText = "";
  return std::make_unique<FormatSectionsCommand>(*report_.GetDocument(), std::move(changes));
}

}  // namespace vr
