#include "designer/grouping/specified_order_pages.h"

#include "designer/grouping/grouping_sheet.h"
#include "framework/dialogs/typing.h"

namespace vr {

// ---- The named groups

bool SpecifiedOrderPage::OnInitDialog() {
  const bool focusFree = QMPropertyPage::OnInitDialog();
  groups_.Setup();
  load();
  return focusFree;
}

// The field may be another one than when the page was shown last.
bool SpecifiedOrderPage::OnSetActive() {
  load();
  return QMPropertyPage::OnSetActive();
}

// A value counts without Enter when the user goes on.
void SpecifiedOrderPage::DoDataExchange(CDataExchange& x) {
  QMPropertyPage::DoDataExchange(x);
  if (x.save && groups_.AddRemainingValue()) sheet_.SetNamedGroups(groups_.GetGroups());
}

void SpecifiedOrderPage::load() {
  groups_.Show(sheet_.options(), groups_.GetSelected());
}

void SpecifiedOrderPage::UpdateControls() {
  const int selected = groups_.GetSelected();
  enable({kEdit, kDelete}, selected >= 0);
  enable(kUp, selected > 0);
  enable(kDown, selected >= 0 && selected + 1 < groups_.GetCount());
  sheet_.SetNamedGroups(groups_.GetGroups());
}

intptr_t SpecifiedOrderPage::OnMessage(const Msg& m) {
  if (picks_.IsPick(m)) {
    groups_.AddChosenValue();
    return 0;
  }
  switch (m.key()) {
    case command(kNew): groups_.DefineNew(sheet_.report()); return 0;
    case command(kEdit):
    case command(kGroups, LBN_DBLCLK): groups_.EditSelected(sheet_.report()); return 0;
    case command(kDelete): groups_.DeleteSelected(); return 0;
    case command(kUp): groups_.MoveSelectedTo(groups_.GetSelected() - 1); return 0;
    case command(kDown): groups_.MoveSelectedTo(groups_.GetSelected() + 1); return 0;
  }
  return QMPropertyPage::OnMessage(m);
}

// Enter adds the value that was typed, or chosen by the arrow keys. Everywhere else it means OK.
bool SpecifiedOrderPage::PreTranslateMessage(const Msg& m) {
  if (m.id != WM_KEYDOWN || m.wParam != VK_RETURN || !groups_.IsTyping())
    return QMPropertyPage::PreTranslateMessage(m);
  groups_.AddValue();
  UpdateControls();
  return true;
}

// ---- All others

void OthersPage::DoDataExchange(CDataExchange& x) {
  constexpr ChoiceOf<OthersMode> kModes[] = {{kDiscard, OthersMode::Discarded},
                                             {kTogether, OthersMode::Together},
                                             {kOwnGroups, OthersMode::OwnGroups}};
  const RDValueRangeList* groups = sheet_.options().GetSpecifiedGroups();
  OthersMode mode = groups ? groups->othersMode : OthersMode::OwnGroups;
  std::string name = sheet_.options().GetSpecifiedOthersName();
  DDX_Radio(x, mode, kModes);
  DDX_Text(x, kName, name);
  if (x.save) sheet_.SetOthers(mode, name);
}

// The draft follows each change at once.
void OthersPage::UpdateControls() {
  UpdateData(true);
  enable(kName, isChecked(kTogether));
}

intptr_t OthersPage::OnMessage(const Msg& m) {
  const intptr_t answer = QMPropertyPage::OnMessage(m);
  if (m.key() == command(kTogether)) {
    UpdateControls();
    typeInto(*this, kName);
  }
  return answer;
}

}  // namespace vr
