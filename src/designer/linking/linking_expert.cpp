/*
 * Puts one link diagram into two frames, a modal dialog and a page of the report expert, by a
 * template over the base class. Buttons reach the diagram through a table, and the diagram calls
 * back into UpdateControls, which enables them by its state. Links get from the diagram to the
 * report by saveLinks, which the dialog calls while it transfers its data and the page while it
 * exchanges them. RunVisualLinkingExpert notes links and places before the dialog, compares the
 * links afterwards, and puts the places back unless the user confirmed.
 */
#include "designer/linking/linking_expert.h"

#include <algorithm>
#include <unordered_map>

#include "database/access/opened_database.h"
#include "database/definition/database_definition.h"
#include "database/definition/table_item.h"
#include "designer/experts/expert_pages.h"
#include "designer/experts/report_expert_info.h"
#include "designer/experts/wizard_page_dialog.h"
#include "designer/linking/diagram/link_diagram.h"
#include "dialogs/report-expert.h"
#include "dialogs/visual-linking.h"
#include "framework/app/message.h"
#include "framework/options/options_store.h"
#include "platform/window/accelerators.h"
#include "platform/window/message_box.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/sources/data_source_manager.h"
#include "text_ids.h"

namespace vr {
namespace {

enum class When : uint8_t { Always, HasBoxes, HasLinks, HasSelection };

// UpdateControls and OnMessage both walk these rows, so a button that is added here is enabled and
// run without further code. Each method must take no arguments.
constexpr struct {
  uint16_t button;
  When enabled;
  void (VLinkDiagramWnd::*run)();
} kButtons[] = {
    {linkingExpert::kChooseTables, When::Always, &VLinkDiagramWnd::ChooseTables},
    {linkingExpert::kLocateTable, When::HasBoxes, &VLinkDiagramWnd::LocateTable},
    {linkingExpert::kRearrange, When::HasBoxes, &VLinkDiagramWnd::Rearrange},
    {linkingExpert::kDeleteSelectedPair, When::HasSelection, &VLinkDiagramWnd::DeleteSelectedPair},
    {linkingExpert::kEditLinkOptions, When::HasSelection, &VLinkDiagramWnd::EditLinkOptions},
    {linkingExpert::kSmartLinkAll, When::HasBoxes, &VLinkDiagramWnd::SmartLinkAll},
    // The description of a table is where the user attaches an index.
    {linkingExpert::kAddIndex, When::HasSelection, &VLinkDiagramWnd::DescribeToTable},
    {linkingExpert::kClearAllLinks, When::HasLinks, &VLinkDiagramWnd::ClearAllLinks},
    // Their buttons are hidden; Alt+N runs the first. Despite their names both link as "Link" does, in the
    // way that the two radio buttons show.
    {linkingExpert::kSmartLinkByName, When::HasBoxes, &VLinkDiagramWnd::SmartLinkAll},
    {linkingExpert::kSmartLinkByKey, When::HasBoxes, &VLinkDiagramWnd::SmartLinkAll},
};

// The diagram with its buttons. `Base` is a dialog of its own, or a page.
template <class Base>
class LinkingDialog : public Base {
 public:
  // What follows the report goes on to Base as it is, because the two bases want parent and
  // template in opposite order.
  template <class... Arguments>
  explicit LinkingDialog(RDReportDefinition& report, Arguments... arguments)
      : Base(arguments...), report_(report) {}

 protected:
  bool OnInitDialog() override {
    // The diagram's window has to exist before it can be laid over its placeholder. It is filled
    // last, when the base has set up the controls.
    diagram_.Create();
    this->PlaceOver(kDiagram, diagram_);
    Base::OnInitDialog();
    diagram_.ReloadDiagram();
    diagram_.SetFocus();
    // True would let Windows move the focus to the first control, away from the diagram.
    return false;
  }

  void UpdateControls() override {
    for (const auto& one : kButtons) this->enable(one.button, isTrue(one.enabled));
    // Foreign keys are asked only of servers, so without a server table there is nothing to choose
    // and the radio buttons keep their state.
    const bool canChoose = diagram_.AnyServerTable();
    this->enable({kMethodFrame, kByName, kByKey}, canChoose);
    if (canChoose) this->setChecked(kByKey, GetDatabaseOptions().LinkMethod != 0);
    if (canChoose) this->setChecked(kByName, GetDatabaseOptions().LinkMethod == 0);
    // A frame without a Cancel button is possible, hence the test. The button is grey from the
    // deletion of an index until the links are written.
    if (this->GetDlgItem(IDCANCEL)) this->enable(IDCANCEL, diagram_.IsClean());
  }

  intptr_t OnMessage(const Msg& m) override {
    for (const auto& one : kButtons) {
      if (m.key() != command(one.button)) continue;
      (diagram_.*one.run)();
      // The click took the focus. It goes back so that the keyboard works on the diagram again.
      diagram_.SetFocus();
      return 0;
    }
    switch (m.key()) {
      case command(kByName):
      // The comparison gives 1 for kByKey and 0 for kByName, which are the values of
      // LinkMethod::ByKey and ByName. The option changes at the click, not at OK.
      case command(kByKey): GetDatabaseOptions().LinkMethod = m.control() == kByKey; return 0;
      case WM_SETFOCUS: diagram_.SetFocus(); return 0;
    }
    return Base::OnMessage(m);
  }

  bool PreTranslateMessage(const Msg& m) override {
    constexpr uint16_t kKeys = 16649;
    // The accelerators come before the base, which could otherwise use up the key as dialog
    // navigation.
    return TranslateAccelerator(*this, kKeys, m) || Base::PreTranslateMessage(m);
  }

  // False: the user knows why.
  bool saveLinks() {
    const ErrorCode e = diagram_.Save();
    if (e) QMReportError(e, this);
    return !e;
  }

  RDReportDefinition& report_;
  // Must stay below report_: members are initialized in the order of their declaration, and this
  // one is given the report.
  VLinkDiagramWnd diagram_{*this, report_, [this] {
                             UpdateControls();
                           }};

 private:
  using enum linkingExpert::Id;

  bool isTrue(When when) const {
    switch (when) {
      case When::HasBoxes: return diagram_.HasBoxes();
      case When::HasLinks: return diagram_.HasLinks();
      case When::HasSelection: return diagram_.HasSelection();
      case When::Always: break;
    }
    return true;
  }
};

class VVisualLinkingExpertDialog final : public LinkingDialog<DialogWithHelp> {
 public:
  VVisualLinkingExpertDialog(CWnd* parent, RDReportDefinition& report)
      : LinkingDialog(report, parent, kTemplate) {}

 private:
  using enum linkingExpert::Id;

  bool TransferData(bool save) override {
    // Links are written only after the controls' own data were accepted, and not when the dialog
    // is being filled. A failed write makes the whole transfer fail.
    return LinkingDialog::TransferData(save) && (!save || saveLinks());
  }

  // Also for Escape and the close box.
  void OnCancel() override {
    // IsClean comes first, so after the deletion of an index the dialog stays open without a
    // question.
    if (diagram_.IsClean() && mayLoseLinks()) LinkingDialog::OnCancel();
  }

  // Asks before links are lost that the report does not have yet. Whoever has turned off linking by the
  // program is not asked.
  bool mayLoseLinks() {
    // The tests run from cheap to costly and the question comes last. With a single table, for
    // instance, no link can be lost and nobody is asked. No is the default button, so a hasty
    // Enter keeps the dialog open.
    return !GetDatabaseOptions().AutoSmartLinkWhenEnterGL ||
           report_.GetDatabaseDefinition().GetTableCount() < 2 || !hasNewLinks() ||
           QMMessageBox(this, resourceText(textId::askCancelVisualLinking), GetWindowText(),
                        MB_YESNO | MB_DEFBUTTON2 | MB_ICONQUESTION) == IDYES;
  }

  // The report keeps those that it has.
  bool hasNewLinks() {
    const LinkSet& shown = diagram_.GetLinks();
    const LinkContext::Links kept = shown.GetContext().GetLinks();
    // A link is known if the report has one with the same tables, in the same direction, and as
    // many fields. One with 3 pairs is new where the report has 2 fields, and so is a reversed
    // link.
    return !std::ranges::all_of(shown.GetLinks(), [&](const BoxLink& link) {
      return std::ranges::any_of(kept, [&](const auto& one) {
        return one->fromTable == link.from->GetTable() && one->toTable == link.to->GetTable() &&
               one->fromFields.size() == link.pairs.size();
      });
    });
  }
};

class LinksPage final : public LinkingDialog<VWizardPageDialog> {
 public:
  LinksPage(CWnd* expert, RDReportDefinition& report) : LinkingDialog(report, kTemplate, expert) {}

 private:
  using enum expertLinksPage::Id;

  void DoDataExchange(CDataExchange& x) override {
    // Filling the page writes nothing.
    if (x.save && !saveLinks()) x.Fail();
  }
};

}  // namespace

ErrorCode RunVisualLinkingExpert(CWnd* parent, RDReportDefinition& report, bool* linksChanged) {
  DBConnectionRecord& connection = report.GetDatabaseDefinition().GetOpenedDatabase().Connection();
  // Taken before the dialog opens, since the diagram writes into connection.links itself.
  const DBLinkList links = connection.links;
  std::unordered_map<const DBTableRecord*, Rect> places;
  for (const auto& table : connection.Tables()) places[table.get()] = connection.ItemOf(*table).GetRect();

  // The dialog is a temporary: it and its diagram are gone after this statement, before links are
  // compared and places restored.
  const bool isConfirmed = VVisualLinkingExpertDialog(parent, report).DoModal() == IDOK;
  // Compared however the dialog was closed, so the caller also gets an answer after Cancel.
  if (linksChanged) *linksChanged = connection.links != links;
  if (connection.links != links)
    report.GetDocument()->GetDataSourceManager()->DiscardSavedData(/*withSubreports=*/false);
  if (isConfirmed) return 0;
  // Tables that were added in the dialog are not in the map and keep the places they got there.
  for (const auto& table : connection.Tables())
    if (const auto place = places.find(table.get()); place != places.end())
      connection.ItemOf(*table).SetRect(place->second);
  return QMSetError(error::userCancelled);
}

// Made with new and not kept here, so the page passes to the caller.
VWizardPageDialog* makeExpertLinksPage(CWnd* expert, ReportExpertInfo& settings) {
  return new LinksPage(expert, settings.GetReportDefinition());
}

}  // namespace vr
