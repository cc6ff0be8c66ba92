#include "designer/experts/alerts/alert_list.h"

#include <algorithm>

#include "designer/experts/alerts/alert_dialog.h"
#include "dialogs/alerts.h"
#include "framework/app/message.h"
#include "framework/base/text.h"
#include "framework/dialogs/dialog.h"
#include "platform/window/application.h"
#include "platform/window/list_view.h"
#include "platform/window/message_box.h"
#include "report/commands/command_groups.h"
#include "report/definition/report_alert.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "text_ids.h"

namespace vr {
namespace {

class VReportAlertListDialog : public QMDialog {
 public:
  VReportAlertListDialog(CWnd* parent, RDReportDocument& document)
      : QMDialog(kTemplate, parent), document_(document) {}

 private:
  using enum alertList::Id;
  enum : int { kNameColumn, kStatusColumn };
  static constexpr int kMostCharacters = 255;

  bool OnInitDialog() override;
  void UpdateControls() override { enable({kEdit, kDelete}, list_->GetItemCount() > 0); }
  intptr_t OnMessage(const Msg&) override;

  void createAlert();
  void editAlert();
  void deleteAlerts();
  bool mayRename(int row);
  void rename(int row, std::string name);

  RDReportDefinition& report() const { return *document_.GetReportDefinition(); }
  // Names are unique. Null: a client has deleted the alert meanwhile.
  RDReportAlert* alertAt(int row) const { return report().FindReportAlert(list_->GetItemText(row)); }
  std::vector<int> selectedRows() const;

  ErrorCode submit(std::unique_ptr<QMCommand>);
  template <class Command, class... Arguments>
  bool submit(Arguments&&... arguments);
  void show(int row, const std::string& name);
  void select(int row);
  void fitColumns();

  RDReportDocument& document_;
  CListCtrl* list_ = nullptr;  // once the dialog is open
};

bool VReportAlertListDialog::OnInitDialog() {
  const bool focusFree = QMDialog::OnInitDialog();
  if (const auto icon = LoadBitmap("16385", FileKind::Icon)) SetIcon(&*icon);
  list_ = &control<CListCtrl>(kAlerts);
  list_->SetImageList(CImageList("16867", 16, Color(0xFFFFFF)), LVSIL_SMALL);
  list_->InsertColumn(kNameColumn, resourceText(textId::alertNameColumn));
  list_->InsertColumn(kStatusColumn, resourceText(textId::alertStatusColumn));
  for (const Ref<RDReportAlert>& alert : report().GetReportAlerts())
    show(list_->GetItemCount(), alert->GetName());
  select(0);
  fitColumns();
  return focusFree;
}

intptr_t VReportAlertListDialog::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kNew): createAlert(); return 0;
    case command(kEdit):
    case notify(kAlerts, NM_DBLCLK): editAlert(); return 0;
    case command(kDelete): deleteAlerts(); return 0;
    case notify(kAlerts, LVN_BEGINLABELEDIT):
      return !mayRename(reinterpret_cast<const NMLVDISPINFO*>(m.lParam)->item.item);
    case notify(kAlerts, LVN_ENDLABELEDIT): {
      const auto& label = *reinterpret_cast<const NMLVDISPINFO*>(m.lParam);
      if (!label.cancelled) rename(label.item.item, label.item.text);
      return 0;
    }
  }
  const intptr_t answer = QMDialog::OnMessage(m);
  if (m.id == WM_SIZE && list_) fitColumns();
  return answer;
}

// ---- What the user does

void VReportAlertListDialog::createAlert() {
  const std::optional<AlertDefinition> wanted = askForAlert(this, report());
  if (!wanted || !submit<AddAlertCommand>(*wanted)) return;
  const int row = list_->GetItemCount();
  show(row, wanted->name);
  select(row);
}

void VReportAlertListDialog::editAlert() {
  const std::vector<int> rows = selectedRows();
  RDReportAlert* alert = rows.size() == 1 ? alertAt(rows[0]) : nullptr;
  if (!alert) return;
  const std::optional<AlertDefinition> wanted = askForAlert(this, report(), alert);
  if (wanted && submit<ModifyAlertCommand>(*alert, *wanted)) show(rows[0], wanted->name);
}

void VReportAlertListDialog::deleteAlerts() {
  const std::vector<int> rows = selectedRows();
  if (rows.empty()) return;
  auto deletion = std::make_unique<QMUndoGroupCommand>(document_, textId::deleteAlert);
  for (int row : rows)
    if (const RDReportAlert* alert = alertAt(row))
      deletion->Add(std::make_unique<DeleteAlertCommand>(document_, *alert));
  const ErrorCode e = submit(std::move(deletion));
  if (e == error::userCancelled) {  // A client holds one of them.
    applicationMessageBox(resourceText(textId::alertDeletionCancelled), MB_OK | MB_ICONINFORMATION, this);
    return;
  }
  if (e) return QMReportError(e, this);
  for (auto row = rows.rbegin(); row != rows.rend(); ++row) list_->DeleteItem(*row);
  select(std::min(rows[0], list_->GetItemCount() - 1));
}

bool VReportAlertListDialog::mayRename(int row) {
  if (!alertAt(row)) return false;
  list_->GetEditControl()->LimitText(kMostCharacters);
  return true;
}

void VReportAlertListDialog::rename(int row, std::string name) {
  QMString::Trim(name);
  RDReportAlert* alert = alertAt(row);
  if (!alert || name.empty() || name == alert->GetName()) return;
  const RDReportAlert* other = report().FindReportAlert(name);
  if (other && other != alert) {
    applicationMessageBox(resourceText(textId::alertNameUsed), MB_OK | MB_ICONEXCLAMATION, this);
    return;
  }
  AlertDefinition wanted = describeAlert(*alert);
  wanted.name = name;
  if (submit<ModifyAlertCommand>(*alert, wanted)) show(row, name);
}

// ---- The list

std::vector<int> VReportAlertListDialog::selectedRows() const {
  std::vector<int> rows;
  for (int row = -1; (row = list_->GetNextItem(row, LVNI_SELECTED)) >= 0;) rows.push_back(row);
  return rows;
}

// The formatter goes through the alerts for each record.
ErrorCode VReportAlertListDialog::submit(std::unique_ptr<QMCommand> command) {
  if (document_.IsPrintFormatting()) return QMSetError(error::fileInUse);
  return document_.SubmitCommand(std::move(command));
}

template <class Command, class... Arguments>
bool VReportAlertListDialog::submit(Arguments&&... arguments) {
  const ErrorCode e = submit(std::make_unique<Command>(document_, std::forward<Arguments>(arguments)...));
  if (e) QMReportError(e, this);
  return !e;
}

void VReportAlertListDialog::show(int row, const std::string& name) {
  const RDReportAlert* alert = report().FindReportAlert(name);
  if (!alert) return;
  if (row == list_->GetItemCount()) list_->InsertItem(row, {});
  const bool enabled = alert->IsEnabled();
  list_->SetItem({.mask = LVIF_TEXT | LVIF_IMAGE, .item = row, .text = name, .image = enabled});
  list_->SetItemText(row, kStatusColumn,
                     resourceText(enabled ? textId::alertEnabled : textId::alertDisabled));
}

void VReportAlertListDialog::select(int row) {
  constexpr uint32_t kChosen = LVIS_SELECTED | LVIS_FOCUSED;
  list_->SetItemState(-1, 0, kChosen);
  list_->SetItemState(row, kChosen, kChosen);
  list_->EnsureVisible(row);
}

// The second column has room for each status: as much as its title needs, times how much longer the longest
// status is. The names take what that column, a scroll bar and the frame leave.
void VReportAlertListDialog::fitColumns() {
  const std::string title = resourceText(textId::alertStatusColumn);
  const size_t longest = std::max(
      {title.size(), resourceText(textId::alertEnabled).size(), resourceText(textId::alertDisabled).size()});
  list_->SetColumnWidth(kStatusColumn, LVSCW_AUTOSIZE_USEHEADER);
  const int status = list_->GetColumnWidth(kStatusColumn) * int(longest) / int(title.size());
  list_->SetColumnWidth(kStatusColumn, status);
  const int room =
      list_->GetWindowRect().width() - GetSystemMetrics(SM_CXVSCROLL) - 2 * GetSystemMetrics(SM_CXEDGE);
  list_->SetColumnWidth(kNameColumn, room - status);
}

}  // namespace

void RunAlertsDialog(CWnd* parent, RDReportDocument& document) {
  VReportAlertListDialog(parent, document).DoModal();
}

}  // namespace vr
