/*
 * Fills a tree with the dimensions of a cube and, by the chosen view, with their members or with
 * the names of generations, levels or time series. ShowView starts the tree anew. In the members
 * view ExpandItem then fetches the children of a node when they are needed; the other views get
 * their names at once from insertNames, which remembers them. The rows belong to items_ and the
 * nodes hold only their addresses, so the two must be cleared together. Relabelling keeps the
 * nodes and changes their texts and alias tables.
 */
#include "designer/olap/members/member_views.h"

#include <algorithm>

#include "designer/dragging/drag_drop_tree.h"
#include "designer/fields/field_tree_filler.h"
#include "platform/window/wait_cursor.h"
#include "report/fields/database_field.h"
#include "text_ids.h"

namespace vr {

const MemberViewKind kMemberViews[4] = {
    {MemberView::Members, textId::olapViews, textId::availableMembers},
    {MemberView::Generations, textId::olapViews + 1, textId::availableMembers + 1},
    {MemberView::Levels, textId::olapViews + 2, textId::availableMembers + 2},
    {MemberView::TimeSeries, textId::olapViews + 3, textId::availableMembers + 3},
};

namespace {

// The dimension itself is generation 1; ExpandItem counts on from here.
constexpr uint16_t kTopGeneration = 1;

// The views that list names below a dimension, and how each gets them.
struct NamedMembers {
  MemberView view;
  uint16_t code;
  ErrorCode (*fetch)(const CubeMembers&, const RDOLAPDatabaseFieldDefinition&, CubeMembers::Names&);
  uint16_t (*generation)(size_t position, size_t count);  // of the name at this position in the list
};
// The members view has no row here, so insertNames must not be called for it.
constexpr NamedMembers kNamedMembers[] = {
    {MemberView::Generations, olapCode::Generation,
     [](const CubeMembers& cube, const RDOLAPDatabaseFieldDefinition& dimension, CubeMembers::Names& names) {
       return cube.GetGenerationNames(dimension, names);
     },
     [](size_t position, size_t) {
       // The list begins at the top: position 0 is generation 1.
       return uint16_t(position + 1);
     }},
    // Levels count from the leaves.
    {MemberView::Levels, olapCode::Level,
     [](const CubeMembers& cube, const RDOLAPDatabaseFieldDefinition& dimension, CubeMembers::Names& names) {
       return cube.GetLevelNames(dimension, names);
     },
     [](size_t position, size_t count) {
       // Of 4 levels, position 0 holds the leaves and gives generation 4, and position 3 gives
       // generation 1.
       return uint16_t(count - position);
     }},
    {MemberView::TimeSeries, olapCode::TimeSeries,
     [](const CubeMembers& cube, const RDOLAPDatabaseFieldDefinition&, CubeMembers::Names& names) {
       // The series are asked of the cube as a whole, so the dimension plays no part.
       return cube.GetTimeSeries(names);
     },
     [](size_t, size_t) {
       return kTopGeneration;
     }},
};

}  // namespace

OLAPMemberItem* OLAPMemberTreeFiller::ItemOf(const QMTreeCtrl& tree, HTREEITEM node) {
  // The cast holds because this class inserts no other rows. The root is inserted without one, so
  // callers test for null.
  return static_cast<OLAPMemberItem*>(fieldItemOf(tree, node));
}

void OLAPMemberTreeFiller::Clear(QMTreeCtrl& tree) {
  // The nodes go first, as they hold the addresses of the rows.
  tree.DeleteAllItems();
  items_.DeleteAll();
}

HTREEITEM OLAPMemberTreeFiller::insert(QMTreeCtrl& tree, HTREEITEM parent,
                                       std::unique_ptr<OLAPMemberItem> item, const std::string& label,
                                       FieldPicture picture, bool hasChildren) {
  // The node gets the address of the row that items_ keeps. A node can be marked as having
  // children before any are inserted, which is how unfilled branches are shown.
  return tree.InsertItem(label, parent, 0, int(picture), hasChildren,
                         reinterpret_cast<uintptr_t>(&items_.Add(std::move(item))));
}

ErrorCode OLAPMemberTreeFiller::ShowView(QMTreeCtrl& tree, MemberView view, Columns dimensions,
                                         const std::string& root, const std::string& aliasTable) {
  const CWaitCursor waiting;
  VFieldTreeFiller::LoadImages(tree);
  Clear(tree);
  // Without a text for the root, the dimensions stand at the top of the tree.
  const HTREEITEM top = root.empty() ? 0 : tree.InsertRootItem(root, int(FieldPicture::Database), true);
  HTREEITEM first = 0;
  // A failure ends the loop, but the nodes made so far stay and the first of them is still
  // selected. The caller gets the failure.
  ErrorCode failure;
  for (Column* dimension : dimensions) {
    const std::string name = dimension->GetNameWithoutGeneration();
    std::string label = name;
    if (view == MemberView::Members) failure = cube_.GetLabel(*dimension, name, aliasTable, label);
    if (failure) break;
    const HTREEITEM node =
        insert(tree, top,
               std::make_unique<OLAPMemberItem>(
                   *dimension, OlapMember{name, olapCode::Member, kTopGeneration}, aliasTable),
               label, FieldPicture::Table, true);
    if (!first) first = node;
    if (view != MemberView::Members) failure = insertNames(tree, node, view, *dimension);
    if (failure) break;
  }
  if (top) tree.Expand(top, true);
  // In the members view the first dimension stays closed, since its children have not been fetched
  // yet.
  if (first && view != MemberView::Members) tree.Expand(first, true);
  if (first) tree.SelectItem(first);
  return failure;
}

ErrorCode OLAPMemberTreeFiller::insertNames(QMTreeCtrl& tree, HTREEITEM parent, MemberView view,
                                            Column& dimension) {
  const NamedMembers& kind = *std::ranges::find(kNamedMembers, view, &NamedMembers::view);
  // The view is part of the key, since one dimension has different names in each. Names once
  // fetched are reused when the user comes back to a view; a failed fetch is not remembered and is
  // tried again.
  const auto key = std::pair(view, dimension.GetNameWithoutGeneration());
  auto known = names_.find(key);
  if (known == names_.end()) {
    CubeMembers::Names names;
    if (auto e = kind.fetch(cube_, dimension, names)) return e;
    known = names_.emplace(key, std::move(names)).first;
  }
  const CubeMembers::Names& names = known->second;
  for (size_t i = 0; i < names.size(); ++i)
    insert(tree, parent,
           std::make_unique<OLAPMemberItem>(
               dimension, OlapMember{names[i], kind.code, kind.generation(i, names.size())}),
           names[i], FieldPicture::GroupName, false);
  return 0;
}

ErrorCode OLAPMemberTreeFiller::ExpandItem(QMTreeCtrl& tree, HTREEITEM node) {
  OLAPMemberItem* item = ItemOf(tree, node);
  RDOLAPDatabaseFieldDefinition* dimension = item ? item->GetDimension() : nullptr;
  // A node that is filled already, or has no children, is left alone, so opening it again does not
  // double them.
  if (!dimension || !tree.NeedsChildren(node)) return 0;
  std::vector<CubeMember> children;
  // All children are fetched before the first is inserted, so a failure leaves the node unfilled
  // and it can be opened again.
  if (auto e = cube_.GetChildren(item->member.name, item->aliasTable, children)) return e;
  // The level of a row holds its generation: the children of the dimension, which is 1, get 2.
  const auto generation = uint16_t(item->member.level + 1);
  // The row keeps the name, by which the cube is asked, while the tree shows the label. The alias
  // table is handed down, so deeper members are labelled alike.
  for (CubeMember& child : children)
    insert(tree, node,
           std::make_unique<OLAPMemberItem>(
               *dimension, OlapMember{std::move(child.name), olapCode::Member, generation}, item->aliasTable),
           child.label, FieldPicture::DatabaseField, child.hasChildren);
  return 0;
}

ErrorCode OLAPMemberTreeFiller::ExpandBranch(QMTreeCtrl& tree, HTREEITEM branch) {
  const CWaitCursor waiting;
  const CubeMembers::Outline outline(cube_);
  // The children that were just inserted come next in this walk, so the whole branch gets filled,
  // however deep it is.
  for (HTREEITEM node = branch; node; node = nextItemInDepth(tree, node, branch))
    if (auto e = ExpandItem(tree, node)) return e;
  tree.ExpandBranch(branch, {.recursive = true});
  return 0;
}

ErrorCode OLAPMemberTreeFiller::RelabelItem(QMTreeCtrl& tree, HTREEITEM node, const std::string& aliasTable) {
  const CWaitCursor waiting;
  OLAPMemberItem* item = ItemOf(tree, node);
  RDOLAPDatabaseFieldDefinition* dimension = item ? item->GetDimension() : nullptr;
  if (!dimension) return 0;
  std::string label;
  // The label is fetched before anything is changed, so a failure here leaves the tree as it was.
  if (auto e = cube_.GetLabel(*dimension, item->member.name, aliasTable, label)) return e;
  tree.SetItemText(node, label);
  return relabelChildren(tree, node, aliasTable);
}

ErrorCode OLAPMemberTreeFiller::relabelChildren(QMTreeCtrl& tree, HTREEITEM node,
                                                const std::string& aliasTable) {
  OLAPMemberItem& item = *ItemOf(tree, node);
  // Set before any return, so that a branch not filled yet gets its labels from the new table when
  // it is opened.
  item.aliasTable = aliasTable;
  if (!tree.ItemHasChildren(node)) return 0;
  std::vector<CubeMember> children;
  if (auto e = cube_.GetChildren(item.member.name, aliasTable, children)) return e;
  size_t i = 0;
  // Labels are matched to nodes by position, which relies on the cube giving the children in the
  // same order as when they were inserted. The loop ends with the shorter of the two.
  for (HTREEITEM child = tree.GetChildItem(node); child && i < children.size();
       child = tree.GetNextSiblingItem(child)) {
    tree.SetItemText(child, children[i++].label);
    // Each filled branch costs one more request. A failure stops the walk, and the labels changed
    // before it stay changed.
    if (auto e = relabelChildren(tree, child, aliasTable)) return e;
  }
  return 0;
}

}  // namespace vr
