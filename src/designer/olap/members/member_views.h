// The tree of a cube's members, which shows them in several ways:
//
//   CubeMembers cube_;
//   OLAPMemberTreeFiller filler_{cube_};
//   VSimpleTree tree_{filler_};
//   filler_.ShowView(tree_, MemberView::Generations, {&region});
//
// The data of each node is an OLAPMemberItem, as it would be chosen. Members appear when the branch above
// them is opened.
#pragma once
#include <map>
#include <span>

#include "designer/fields/field_tree_filler.h"
#include "designer/olap/members/cube_members.h"
#include "designer/olap/members/member_choices.h"

namespace vr {

inline constexpr uint32_t kMemberTreeStyle = WS_CHILD | WS_VISIBLE | WS_BORDER | WS_TABSTOP | TVS_HASBUTTONS |
                                             TVS_HASLINES | TVS_LINESATROOT | TVS_SHOWSELALWAYS;

enum class MemberView : uint16_t { Members = 17163, Generations, Levels, TimeSeries };  // any numbers serve

// What is known of each view, in the order in which lists offer them. `available` is the label of such a
// tree.
struct MemberViewKind {
  MemberView view;
  uint32_t name, available;
};
extern const MemberViewKind kMemberViews[4];

class OLAPMemberTreeFiller : public VSimpleTreeOwner {
 public:
  using Column = RDOLAPDatabaseFieldDefinition;
  using Columns = std::span<Column* const>;

  explicit OLAPMemberTreeFiller(CubeMembers& cube) : cube_(cube) {}

  // Replaces what the tree shows. The dimensions stand at the top, or with `root` below a node of that text,
  // which has no item. The first one is selected. After a failure the tree has what was known before it. The
  // names of generations and levels are asked for once.
  ErrorCode ShowView(QMTreeCtrl&, MemberView, Columns dimensions, const std::string& root = {},
                     const std::string& aliasTable = {});
  void Clear(QMTreeCtrl&);

  // Gives a node its children, unless it has them.
  ErrorCode ExpandItem(QMTreeCtrl&, HTREEITEM);
  ErrorCode ExpandBranch(QMTreeCtrl&, HTREEITEM);  // Opens all that lies below, too.
  // Shows a member and what is loaded below it by another alias table; empty: by their names.
  ErrorCode RelabelItem(QMTreeCtrl&, HTREEITEM, const std::string& aliasTable);

  static OLAPMemberItem* ItemOf(const QMTreeCtrl&, HTREEITEM);  // null for the root and for no node

  ErrorCode FillRoot(VSimpleTree&) override { return 0; }
  ErrorCode FillChildren(VSimpleTree& tree, HTREEITEM node) override { return ExpandItem(tree, node); }

 private:
  HTREEITEM insert(QMTreeCtrl&, HTREEITEM parent, std::unique_ptr<OLAPMemberItem>, const std::string& label,
                   FieldPicture, bool hasChildren);
  ErrorCode insertNames(QMTreeCtrl&, HTREEITEM parent, MemberView, Column& dimension);
  ErrorCode relabelChildren(QMTreeCtrl&, HTREEITEM, const std::string& aliasTable);

  CubeMembers& cube_;
  FieldItems items_;
  std::map<std::pair<MemberView, std::string>, CubeMembers::Names> names_;  // of each dimension
};

}  // namespace vr
