// Slice/Page: of each dimension that stands neither on the rows nor on the columns, the grid shows one
// member, or it is repeated for each of several. Then the report has groups by the dimension.
#include <algorithm>

#include "database/definition/database_definition.h"
#include "designer/olap/expert/dimension_dialog.h"
#include "designer/olap/expert/dimension_lists.h"
#include "designer/olap/expert/expert_page.h"
#include "designer/olap/pages/group_fields_dialog.h"
#include "designer/olap/pages/page_groups.h"
#include "designer/olap/pages/slice_entry.h"
#include "dialogs/olap-grid-expert.h"
#include "framework/dialogs/private_messages.h"
#include "platform/window/wait_cursor.h"
#include "report/definition/report_definition.h"

namespace vr {
namespace {

// The Enter key opens the dialog of a row, as a double click does.
class SliceTree : public OlapButtonTree {
  // The dialog manager asks with WM_GETDLGCODE whether the tree wants a key. Without
  // DLGC_WANTALLKEYS, Enter would press the default button and never arrive here as WM_KEYDOWN.
  // With no row selected, the key keeps that usual meaning.
  intptr_t OnMessage(const Msg& m) override {
    const bool isEnter = m.wParam == VK_RETURN && GetSelectedIndex() >= 0;
    if (m.id == WM_GETDLGCODE && isEnter) return OlapButtonTree::OnMessage(m) | DLGC_WANTALLKEYS;
    if (m.id != WM_KEYDOWN || !isEnter) return OlapButtonTree::OnMessage(m);
    // Posted rather than sent, so the dialog that onTreeClick opens does not run inside the
    // handling of the key. The last parameter tells onTreeClick which tree it was.
    GetParent()->PostMessage(VM_TREE_CLICK, TREE_DOUBLE_CLICK, intptr_t(static_cast<VTreeControl*>(this)));
    return 0;
  }
};

// This is the page "Slice/Page", whatever its name says.
class VOLAPOptionsPage : public VOLAPExpertPage {
 public:
  VOLAPOptionsPage(CWnd* expert, OLAPGridExpertData& data) : VOLAPExpertPage(kTemplate, expert, data) {}
  ErrorCode RefreshPage() override;

 private:
  using enum slicePage::Id;
  using Entries = std::vector<OLAPSliceEntry*>;

  bool OnInitDialog() override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;
  ErrorCode ApplyPage() override;

  void showSlices(int selected);
  void showPages(int selected);

  void makePage(int slice, int place);
  void makeSlice(int page);
  void movePage(int from, int to);
  void chooseMember(OLAPSliceEntry&);
  bool chooseGroups(OLAPSliceEntry&);  // False: the user cancelled, or was told of a failure.
  void orderGroups();

  void onTreeClick(const Msg&);
  DragAnswer answerAt(const VTreeDrag&) const;
  void drop(const VTreeDrag&);

  // Holds the entries themselves; the two lists below point into it. Making a slice a page or the
  // reverse moves just the pointer, so the entry keeps its member meanwhile.
  std::vector<OLAPSliceEntry> entries_;
  Entries slices_, pages_;  // as their trees show them
  SliceTree sliceTree_, pageTree_;
  bool readsCube_ = false;  // The report's tables are those of the cube.
};

// Whether all tables of the report are those of the cube, as they are for a new grid.
ErrorCode comesFromCube(const OLAPGridExpertData& data, bool& answer) {
  // For an older grid this sets false, which stands when a table differs or a call fails. A report
  // without tables passes the loop and gets true.
  answer = data.IsNewGrid();
  if (answer) return 0;
  OlapLogOnTexts cube;
  if (auto e = data.GetCube()->GetLogOnInfo(cube)) return e;
  const DBDatabaseDefinition& database = data.report().GetDatabaseDefinition();
  for (uint16_t i = 0; i < database.GetTableCount(); ++i) {
    TableLogOn table;
    if (auto e = database.GetTableLogOnInfo(i, table)) return e;
    if (table.server != cube.server || table.database != cube.database) return 0;
  }
  answer = true;
  return 0;
}

// ---- What is shown

bool VOLAPOptionsPage::OnInitDialog() {
  sliceTree_.SubclassDlgItem(kSlices, *this);
  pageTree_.SubclassDlgItem(kPages, *this);
  return VOLAPExpertPage::OnInitDialog();
}

ErrorCode VOLAPOptionsPage::RefreshPage() {
  if (!data().GetCube()) return QMSetError(error::notSupported);
  const CWaitCursor wait;
  if (auto e = comesFromCube(data(), readsCube_)) return e;
  const OlapGridChoice& choice = data().choice();
  entries_.reserve(choice.slices.size());  // The entries must not move: slices_ and pages_ point to them.
  for (const auto& slice : choice.slices) {
    OLAPSliceEntry& entry = entries_.emplace_back(*slice, choice.options.useAliases);
    (slice->IsFieldDriven() ? pages_ : slices_).push_back(&entry);
    if (!slice->IsFieldDriven()) continue;
    // A page that the user makes a slice again begins with the default member.
    RDOlapGridQualifyDimCondition::Kept usual;
    // The slice of a page has no single member to read, so a fresh condition for the same
    // dimension is made just to learn its default. SetMember changes the entry alone, and the page
    // stays a page.
    if (auto e = RDOlapGridQualifyDimCondition::CreateForDimensionField(entry.GetDimensionField(), usual))
      return e;
    entry.SetMember(usual->GetMemberName());
  }
  // Shows the pages in the order of their groups. If the groups are by Year and then Region, pages
  // found as Region, Year get the keys 1 and 0, and Year comes first. Pages without a group sort
  // behind all others and keep their order.
  std::ranges::stable_sort(pages_, {}, [this](const OLAPSliceEntry* page) {
    return FindGroupBy(data().settings().groups, page->GetSlice().GetDimensionName());
  });
  showPages(slices_.empty() ? 0 : -1);
  showSlices(slices_.empty() ? -1 : 0);
  return 0;
}

// Rows stand in the order of slices_, because a row's index is later used as an index into that
// list. With -1 no row is selected and the focus stays where it is.
void VOLAPOptionsPage::showSlices(int selected) {
  std::vector<std::string> rows;
  for (const OLAPSliceEntry* slice : slices_) rows.push_back(slice->GetLabel());
  sliceTree_.ShowRows(rows, selected);
  if (selected >= 0) sliceTree_.SetFocus();
  UpdateControls();
}

void VOLAPOptionsPage::showPages(int selected) {
  std::vector<std::string> rows;
  for (const OLAPSliceEntry* page : pages_) rows.push_back(page->GetSlice().GetDimensionName());
  pageTree_.ShowRows(rows, selected);
  if (selected >= 0) pageTree_.SetFocus();
  UpdateControls();
}

void VOLAPOptionsPage::UpdateControls() {
  const int page = pageTree_.GetSelectedIndex();
  enable(kToPages, sliceTree_.GetSelectedIndex() >= 0);
  enable(kToSlices, page >= 0);
  // The page needs a neighbour on the side it moves to. Of three pages, row 0 can only go down and
  // row 2 only up; with no selection, page is -1 and both buttons are off.
  enable(kUp, page > 0);
  enable(kDown, page >= 0 && size_t(page) + 1 < pages_.size());
}

// ---- What the user does

intptr_t VOLAPOptionsPage::OnMessage(const Msg& m) {
  switch (m.key()) {
    // The indices go on unchecked, so these four commands depend on UpdateControls having disabled
    // the buttons whose move is impossible. A slice moved by button becomes the first page, and
    // its groups the outermost.
    case command(kToPages): makePage(sliceTree_.GetSelectedIndex(), 0); return 0;
    case command(kToSlices): makeSlice(pageTree_.GetSelectedIndex()); return 0;
    case command(kUp): movePage(pageTree_.GetSelectedIndex(), pageTree_.GetSelectedIndex() - 1); return 0;
    case command(kDown): movePage(pageTree_.GetSelectedIndex(), pageTree_.GetSelectedIndex() + 1); return 0;

    case VM_TREE_CLICK: onTreeClick(m); return 0;
    case VM_TREE_BEGIN_DRAG: return true;
    case VM_TREE_DRAG: return intptr_t(answerAt(treeDragIn(m)));
    case VM_TREE_DROP: drop(treeDragIn(m)); return 0;
  }
  return VOLAPExpertPage::OnMessage(m);
}

void VOLAPOptionsPage::makePage(int slice, int place) {
  OLAPSliceEntry* entry = slices_[size_t(slice)];
  // Asked before anything moves, so that after a cancel or a failure both lists are as they were.
  if (!chooseGroups(*entry)) return;
  slices_.erase(slices_.begin() + slice);
  pages_.insert(pages_.begin() + place, entry);
  // Must follow the insertion, since orderGroups takes the order from pages_.
  orderGroups();
  showSlices(-1);
  showPages(place);
}

void VOLAPOptionsPage::makeSlice(int page) {
  OLAPSliceEntry* entry = pages_[size_t(page)];
  // The groups are found by the fields of the slice, so they go before the slice is given a single
  // member again. That member is the one the entry kept: what it had as a slice, or the default
  // set in RefreshPage.
  data().RemoveGroupsBy(entry->GetSlice().GetFields());
  entry->GetSlice().SetMemberName(entry->GetMember());
  pages_.erase(pages_.begin() + page);
  slices_.insert(slices_.begin(), entry);
  showPages(-1);
  showSlices(0);
}

// The target counts the places after the page has been taken out. With A, B, C, moving 0 to 1
// leaves B, C and then gives B, A, C; the highest valid target is therefore the old last index.
void VOLAPOptionsPage::movePage(int from, int to) {
  OLAPSliceEntry* entry = pages_[size_t(from)];
  pages_.erase(pages_.begin() + from);
  pages_.insert(pages_.begin() + to, entry);
  orderGroups();
  showPages(to);
}

void VOLAPOptionsPage::chooseMember(OLAPSliceEntry& slice) {
  std::string member = slice.GetMember();
  if (!askForMember(this, slice.GetDimensionField(), member, nullptr, data().choice().options.useAliases))
    return;
  // Changes the entry and its label; the slice of the grid gets the member in ApplyPage.
  slice.SetMember(std::move(member));
  showSlices(sliceTree_.GetSelectedIndex());
}

// Makes a slice a page, or changes the groups of a page. Where the report has tables other than
// the cube's, the user picks the fields to group by; otherwise the user picks members, and
// GroupByMembers makes the groups and yields the fields. The slice is set last, once nothing can
// be cancelled or fail any more.
bool VOLAPOptionsPage::chooseGroups(OLAPSliceEntry& page) {
  RDOlapGridQualifyDimCondition& slice = page.GetSlice();
  RDOlapDimensionFieldDefinition& dimension = page.GetDimensionField();
  RDOlapGridQualifyDimCondition::Kept before;
  if (auto e = data().ReadPage(slice, before)) {
    QMReportError(e, this);
    return false;
  }
  std::vector<RDFieldDefinition*> fields = before->GetFields();
  if (!readsCube_) {
    if (!askForGroupFields(this, data(), dimension, fields)) return false;
    // A slice that is not yet a page needs its fields set even if the user accepts those offered.
    // For a page, unchanged fields need no work.
    if (!slice.IsFieldDriven() || fields != before->GetFields()) slice.SetFields(fields);
    return true;
  }
  const auto members = makeRef<RDOlapDimensionSelection>(dimension.GetDimensionName());
  // The dialog edits a copy, so cancelling leaves the page's own selection alone, and the two can
  // be compared afterwards.
  if (before->GetSelection()) members->CopyFrom(*before->GetSelection());
  if (!askForMembers(this, dimension, *members, data().choice().options.useAliases, KeptMembers::Singly))
    return false;
  if (slice.IsFieldDriven() && members->Equals(*before->GetSelection())) return true;
  const CWaitCursor wait;
  if (auto e = GroupByMembers(data(), dimension, *members, fields)) {
    QMReportError(e, this);
    return false;
  }
  slice.SetFields(fields);
  slice.SetSelection(members);
  return true;
}

// Carries the order of pages_ over to the groups of the report, the first page outermost. It has
// to run after a page is added, moved or given new groups.
void VOLAPOptionsPage::orderGroups() {
  std::vector<std::string> dimensions;
  for (const OLAPSliceEntry* page : pages_) dimensions.push_back(page->GetSlice().GetDimensionName());
  PutGroupsFirst(data().settings().groups, dimensions);
}

// ---- Clicks and drags. Only one of the trees has a selection.

void VOLAPOptionsPage::onTreeClick(const Msg& m) {
  const bool inPages = m.lParam == reinterpret_cast<intptr_t>(&pageTree_);
  OlapButtonTree& tree = inPages ? pageTree_ : sliceTree_;
  const int row = tree.GetSelectedIndex();
  // The button is asked about first, so TakeButtonClick runs on a double click too.
  const bool opens = tree.TakeButtonClick() || m.wParam == TREE_DOUBLE_CLICK;
  if (row < 0) return;
  (inPages ? sliceTree_ : pageTree_).SelectIndex(-1);
  // Needed after the other tree has lost its selection, as the buttons depend on both trees.
  UpdateControls();
  if (!opens) return;
  // New groups of a page are put outermost by GroupByMembers. Changing the second page would thus
  // place its groups before those of the first, so the order is restored afterwards.
  if (!inPages)
    chooseMember(*slices_[size_t(row)]);
  else if (chooseGroups(*pages_[size_t(row)]))
    orderGroups();
}

// The page tree takes rows from both trees, the slice tree only pages, since slices have no order
// to change. The point is relative to the tree where the drag began, so it is compared in screen
// coordinates.
DragAnswer VOLAPOptionsPage::answerAt(const VTreeDrag& drag) const {
  const Point onScreen = drag.tree->ClientToScreen(drag.at);
  const bool takesIt = pageTree_.GetWindowRect().contains(onScreen) ||
                       (drag.tree == &pageTree_ && sliceTree_.GetWindowRect().contains(onScreen));
  return takesIt ? DragAnswer::Drop : DragAnswer::None;
}

void VOLAPOptionsPage::drop(const VTreeDrag& drag) {
  if (answerAt(drag) == DragAnswer::None) return;
  const Point onScreen = drag.tree->ClientToScreen(drag.at);
  const int row = drag.tree->GetNodeIndex(drag.node->GetHandle());
  // Dropping behind the last row may give a place one past the end. That suits makePage, which
  // inserts a new entry, but movePage first takes one out: among three pages, place 3 is cut to 2.
  const int place = pageTree_.GetIndexAt(onScreen);
  if (drag.tree == &sliceTree_)
    makePage(row, place);
  else if (sliceTree_.GetWindowRect().contains(onScreen))
    makeSlice(row);
  else
    movePage(row, std::min(place, int(pages_.size()) - 1));
}

// ---- What is kept: the members of slices. Pages have changed the groups already.

ErrorCode VOLAPOptionsPage::ApplyPage() {
  // Only slices are applied here. For a page, the member in its entry is just the one it would get
  // as a slice again.
  for (const OLAPSliceEntry* slice : slices_) slice->Apply();
  if (readsCube_ && pages_.empty()) data().RemoveGroupsOfEmptySlices();
  return 0;
}

}  // namespace

// The page class is local to this file, so the expert gets it as its base type. It is created with
// new, and nothing here deletes it.
VWizardPageDialog* makeOlapSlicePage(CWnd* expert, OLAPGridExpertData& data) {
  return new VOLAPOptionsPage(expert, data);
}

}  // namespace vr
