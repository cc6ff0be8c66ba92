/*
 * Lets a user edit the ordered list of members that a report shows of one cube dimension, and the
 * alias table that names them. RunMembersDialog reads the present state into one selection and
 * hands a copy to the dialog. In the dialog, members go from the tree of available ones to the
 * list of chosen ones as copies, by button, double click or dragging. Only a confirmed dialog
 * writes its list back to the copy. If that then differs from the first selection, the change is
 * submitted to the report as a command that calls apply.
 */
#include "designer/olap/members/members_dialog.h"

#include <algorithm>

#include "database/definition/database_definition.h"
#include "designer/controls/dialog_with_help.h"
#include "designer/dragging/drag_manager.h"
#include "designer/fields/tree_ids.h"
#include "designer/olap/members/find_in_tree.h"
#include "designer/olap/members/member_change.h"
#include "designer/olap/members/member_views.h"
#include "dialogs/olap-members.h"
#include "framework/app/message.h"
#include "framework/dialogs/dialog_items.h"
#include "framework/dialogs/private_messages.h"
#include "olap/outline/olap_database.h"
#include "report/document/report_document.h"
#include "report/fields/database_field.h"
#include "text_ids.h"

namespace vr {
namespace {

// What the dialog edits.
struct MemberSelection {
  // In the order of the list. The comparison below heeds that order, so moving a member alone
  // counts as a change.
  std::vector<OlapMember> members;
  std::string aliasTable;  // empty: members are shown by their names
  bool operator==(const MemberSelection&) const = default;
};

// The filler loads the tree on demand from the cube, while chosen_ shows and reorders what items_
// holds. The caller's selection is read during set-up and written only by TransferData, so
// cancelling leaves it as it was.
class VOLAPMembersDialog : public DialogWithHelp {
 public:
  VOLAPMembersDialog(CWnd* parent, CubeMembers& cube, RDOLAPDatabaseFieldDefinition& dimension,
                     MemberSelection& selection)
      : DialogWithHelp(parent, kTemplate), cube_(cube), dimension_(dimension), selection_(selection) {}

 private:
  using enum membersDialog::Id;
  static constexpr uint16_t kTree = kFieldTreeId;  // It lies over kTreePlace.

  // ---- Set-up
  bool OnInitDialog() override {
    // The tree is no part of the template, so it is created here, before the base class goes on:
    // showView needs its window.
    if (tree_.Create(kMemberTreeStyle, {}, this, kTree)) PlaceOver(kTreePlace, tree_);
    return DialogWithHelp::OnInitDialog();
  }
  void SetupDialog() override {
    DialogWithHelp::SetupDialog();
    // The list can delete entries by itself, so the rule that one member must remain is given to
    // it as well. UpdateControls and remove keep the same rule for the button.
    chosen_.SetDeleteFilter([this](VFieldListItem&) { return items_.GetSize() > 1; });
    bool isTime = false;
    CubeMembers::Names tables;
    ErrorCode failure = cube_.IsTimeDimension(dimension_, isTime);
    if (!failure) failure = cube_.GetAliasTables(tables);
    // A failure is reported but does not end the set-up. The lists then offer what was learned
    // before it, for instance no time series and no alias tables.
    if (failure) QMReportError(failure, this);

    // view() uses the row of this list as an index into kMemberViews. Leaving out a kind therefore
    // works only while TimeSeries is the last entry there; otherwise later rows would name the
    // wrong view.
    for (const MemberViewKind& kind : kMemberViews)
      if (isTime || kind.view != MemberView::TimeSeries) views().AddString(resourceText(kind.name));
    views().SetCurSel(0);
    for (const std::string& table : tables) aliasTables().AddString(table);
    // FindStringExact gives -1 for a table that is not listed, and for the empty name of no table;
    // the first row is then preselected. Whether a table is used at all depends on the check box.
    aliasTables().SetCurSel(std::max(aliasTables().FindStringExact(-1, selection_.aliasTable), 0));
    setChecked(kUseAlias, !selection_.aliasTable.empty());
    for (const OlapMember& member : selection_.members) insert(member, -1);
    select(0);
    showView();
  }

  void UpdateControls() override {
    setText(kAvailable, resourceText(view().available));
    // A node without an item, or no selected node, gives null here, and there is nothing to add.
    enable(kAdd, OLAPMemberTreeFiller::ItemOf(tree_, tree_.GetSelectedItem()));
    enable(kRemove, chosen_.GetCurrentIndex() >= 0 && items_.GetSize() > 1);  // Something must be shown.
    enable(kUseAlias, aliasTables().GetCount() > 0);
    enable(kAliasTable, isChecked(kUseAlias));
  }

  intptr_t OnMessage(const Msg& m) override {
    switch (m.key()) {
      case command(kView, CBN_SELCHANGE):
      case command(kUseAlias):
      case command(kAliasTable, CBN_SELCHANGE): showView(); return 0;
      case command(kAdd): addSelected(); return 0;
      case command(kRemove): remove(); return 0;
      case command(kFind):
        FindInTree(this, tree_,
                   view().view == MemberView::Members ? AtEndOfTree::AskFirst : AtEndOfTree::StartOver);
        return 0;
    }
    switch (m.id) {
      case QM_TREE_DOUBLE_CLICK: addSelected(); return 0;
      case QM_TREE_SEL_CHANGED: UpdateControls(); return 0;
      case DM_ITEM_DROPPED:
      case DM_ITEM_MOVED: addDropped(droppedItem(m)); return 0;
      case DM_ITEMS_DROPPED:
        for (VFieldListItem* item : droppedItems(m)) addDropped(*item);
        return 0;
      // relate overwrites the code of the entry. Entries with codes from FirstOtherCode on get no
      // menu, since their code says something other than a relation.
      case DM_RIGHT_CLICK:
        if (selected() && selected()->member.code < olapCode::FirstOtherCode)
          ShowRelationMenu(*reinterpret_cast<const Point*>(m.lParam), *this);
        return 0;
      case WM_COMMAND:
        // The choice from the relation menu arrives as a plain command. Commands that stand for no
        // relation go on to the base class.
        if (const auto relation = RelationOfCommand(uint16_t(m.wParam)); relation && selected()) {
          relate(*relation);
          return 0;
        }
    }
    return DialogWithHelp::OnMessage(m);
  }

  // Loading needs no work here, because SetupDialog has filled the controls. Saving rebuilds the
  // members from items_, so the order and the relations set in the list are kept.
  bool TransferData(bool save) override {
    if (!DialogWithHelp::TransferData(save)) return false;
    if (!save) return true;
    selection_.members.clear();
    for (const auto& item : items_) selection_.members.push_back(static_cast<OLAPMemberItem&>(*item).member);
    selection_.aliasTable = aliasTable();
    return true;
  }

  // ---- What is offered
  CComboBox& views() const { return control<CComboBox>(kView); }
  CComboBox& aliasTables() const { return control<CComboBox>(kAliasTable); }
  const MemberViewKind& view() const { return kMemberViews[std::max(views().GetCurSel(), 0)]; }
  // Empty when the box is not checked or no table is selected, which means everywhere here that
  // members are shown by their names.
  std::string aliasTable() const {
    return isChecked(kUseAlias) ? ComboBoxGetSelText(aliasTables()).value_or("") : "";
  }
  void showView() {
    // The filler can show several dimensions, so the single one is passed as an array. Without a
    // root text the dimension itself is the top node, and expanding it brings up its first
    // children.
    RDOLAPDatabaseFieldDefinition* const dimensions[] = {&dimension_};
    if (auto e = filler_.ShowView(tree_, view().view, dimensions, {}, aliasTable())) QMReportError(e, this);
    tree_.Expand(tree_.GetRootItem(), true);
    UpdateControls();
  }

  // ---- What is chosen
  OLAPMemberItem* selected() const {
    const int row = chosen_.GetCurrentIndex();
    return row < 0 ? nullptr : static_cast<OLAPMemberItem*>(items_[row]);
  }
  void select(int row) {
    chosen_.SelectEntry(row);
    UpdateControls();
  }
  void insert(const OlapMember& member, int place) {
    chosen_.InsertItem(std::make_unique<OLAPMemberItem>(dimension_, member), place);
  }

  void addSelected() {
    if (OLAPMemberItem* item = OLAPMemberTreeFiller::ItemOf(tree_, tree_.GetSelectedItem()))
      add(*item, items_.GetSize());
  }
  // Dropped items go below the current row: with row 2 current the place is 3, and with none (-1)
  // it is 0. When several are dropped, add selects each new row, so the next one follows it and
  // their order is kept.
  void addDropped(VFieldListItem& item) {
    add(static_cast<OLAPMemberItem&>(item), chosen_.GetCurrentIndex() + 1);
  }
  // A time series from the tree gets the member up to which it runs.
  void add(OLAPMemberItem& item, int place) {
    // A copy, because the item may belong to the tree, whose node must stay as it is when the
    // series gets its end.
    OlapMember member = item.member;
    // A name that ends with a bracket already says how far the series runs, so it is not asked for
    // again. Otherwise the server's variable for the latest member decides; without it the user
    // chooses, and cancelling adds nothing.
    if (member.code == olapCode::TimeSeries && !member.name.ends_with(')')) {
      if (hasLatest())
        member = RunToLatest(member);
      else if (!ChooseSeriesEnd(this, cube_, dimension_, /*offersLatest=*/false, member))
        return;
    }
    insert(member, place);
    select(place);
  }
  // A failed query counts as having no such variable, so the user is asked instead.
  bool hasLatest() const {
    std::vector<std::pair<std::string, std::string>> variables;
    return dimension_.GetDatabaseDefinition()->GetOlapServerVariables(nullptr, variables) &&
           std::ranges::find(variables, resourceText(textId::latestMember),
                             &std::pair<std::string, std::string>::first) != variables.end();
  }
  void remove() {
    const int row = chosen_.GetCurrentIndex();
    if (row < 0 || items_.GetSize() < 2) return;
    chosen_.RemoveItem(*items_[row]);
    // The selection stays at the same place. Of three rows, removing row 2 selects row 1, while
    // removing row 0 selects the new row 0.
    select(std::min(row, items_.GetSize() - 1));
  }
  void relate(uint16_t relation) {
    selected()->member.code = relation;
    chosen_.Invalidate();
  }

  CubeMembers& cube_;
  RDOLAPDatabaseFieldDefinition& dimension_;
  MemberSelection& selection_;
  // The order of these members matters: the filler takes cube_, the tree takes the filler, and the
  // list takes items_, so each must be declared after what it refers to.
  OLAPMemberTreeFiller filler_{cube_};
  DragManagerTree tree_{filler_};
  FieldItems items_;
  DragManagerListBox chosen_{this, kChosen, items_, {.allowsReorder = true}};
};

// The members are set in any case, the alias table only when it changed. A refusal of the table is
// turned into an error code for the command.
ErrorCode apply(RDOLAPDatabaseFieldDefinition& dimension, const MemberSelection& before,
                const MemberSelection& now) {
  DBOpenedDatabase& database = dimension.GetDatabaseDefinition()->GetOpenedDatabase();
  dimension.SetMemberLists(now.members);
  if (now.aliasTable != before.aliasTable &&
      !OLAPDatabase::SetAliasTableOfTable(database, dimension.GetTableAlias(), now.aliasTable))
    return QMSetError(error::notSupported);
  return 0;
}

}  // namespace

bool RunMembersDialog(CWnd* parent, RDReportDocument& report, RDOLAPDatabaseFieldDefinition& field) {
  auto* generation = dynamic_cast<RDOLAPCrossTabFieldDefinition*>(&field);
  // A generation stands for its dimension. If it has none, there is nothing to edit, and the
  // function ends without a message.
  RDOLAPDatabaseFieldDefinition* dimension = generation ? generation->GetDimensionField() : &field;
  if (!dimension) return false;
  // Holds the dimension for as long as the dialog and the command work with it.
  const FieldReference held(nullptr, dimension, CountedAs::Hold);

  CubeMembers cube;
  MemberSelection before{.members = dimension->GetMembers()};
  ErrorCode failure = cube.Open(*dimension);
  if (!failure)
    failure = OLAPDatabase::GetAliasTable(dimension->GetDatabaseDefinition()->GetOpenedDatabase(),
                                          dimension->GetFieldHandle(), before.aliasTable);
  // The dialog edits this copy, so that the first state remains for the comparison and for apply.
  MemberSelection now = before;
  if (!failure) {
    if (VOLAPMembersDialog(parent, cube, *dimension, now).DoModal() != IDOK || now == before) return false;
    failure = report.SubmitCommand(
        std::make_unique<ChangeMembersCommand>(report, [&] { return apply(*dimension, before, now); }));
  }
  if (failure) QMReportError(failure, parent);
  return !failure;
}

}  // namespace vr
