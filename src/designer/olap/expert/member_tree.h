// The members of a cube's dimension as a tree, which reads a branch when it is first opened. One of them can
// be selected, or several marked for a selection.
//
// A mark keeps a member alone, or its children or all its descendants with it (OlapRelation): also those that
// were never shown. Whatever stands between a marked member and the topmost generation with marks is marked
// too, so that the generations of a selection have no gaps. Where each member is listed by itself, all
// branches also reach the last generation with marks.
#pragma once
#include <map>

#include "designer/dragging/node_tree.h"
#include "olap/cubes/cube_fields.h"
#include "olap/cubes/dimension_selection.h"

namespace vr {

class VOlapDimensionTreeCtrl;

class VOlapTreeItem : public VTreeNode {
 public:
  VOlapTreeItem(VOlapDimensionTreeCtrl&, ComPtr<IOlapMember>);
  bool LoadChildren() override;  // asks the cube once

  const std::string& GetUniqueName() const { return uniqueName_; }
  VOlapTreeItem* GetParent() const { return static_cast<VOlapTreeItem*>(VTreeNode::GetParent()); }

  // ---- The mark
  static constexpr int32_t kAlone = int32_t(OlapRelation::Member),
                           kChildren = int32_t(OlapRelation::Children),
                           kDescendants = int32_t(OlapRelation::Descendants);
  bool isMarked = false;
  int32_t relation = kAlone;

 private:
  friend class VOlapDimensionTreeCtrl;
  VOlapDimensionTreeCtrl& owner_;
  const ComPtr<IOlapMember> member_;
  std::string uniqueName_;
  std::optional<bool> isLoaded_;  // False: the cube could not tell all children.
};

class VOlapDimensionTreeCtrl : public VTreeControl {
 public:
  enum class Use { SelectOne, MarkSeveral };
  VOlapDimensionTreeCtrl(Use use, bool useAliases) : use_(use), useAliases_(useAliases) {}
  ~VOlapDimensionTreeCtrl() override;

  bool InitControl() override;
  // Shows the top members; of a selection only the members that it has. Answers error::dimensionFilterNotSet
  // or error::fieldObjectsFailed.
  ErrorCode AddDimension(RDOlapDimensionFieldDefinition&, const RDOlapDimensionSelection* offered = nullptr);

  // ---- One member, by its unique name
  void SelectMember(
      std::string_view uniqueName);           // Opens its branch. Nothing is selected if it is not there.
  std::string GetSelectedUniqueName() const;  // empty: none is selected

  // ---- Marks. Those of a selection are shown in open branches.
  void ReadSelection(const RDOlapDimensionSelection&);
  // Writing leaves the selection as it was after a failure, and when no mark was changed since it was read.
  // What is missing is marked first, and the user hears of it.
  ErrorCode WriteSelection(RDOlapDimensionSelection&);
  ErrorCode WriteSelectionExpanded(RDOlapDimensionSelection&);  // each member by itself
  void ClearMarks();
  void MarkAll();           // also what the dimension will get later
  void MarkWithChildren();  // the member that has the focus
  void MarkWithDescendants();
  bool HasMarks() const;

  bool CanFocusOpen() const;  // The member that has the focus has children.

 protected:
  intptr_t OnNodeClick() override;
  intptr_t OnNodeActivate() override;
  intptr_t OnMessage(const Msg&) override;

 private:
  friend class VOlapTreeItem;
  using Items = std::vector<std::unique_ptr<VTreeNode>>;
  struct Marks {
    struct Item {
      VOlapTreeItem* item;
      bool isMarked;
      int32_t relation;
    };
    uint32_t mode;
    bool isChanged;
    std::vector<Item> items;
  };

  VOlapTreeItem* focusItem() const { return static_cast<VOlapTreeItem*>(GetSelectedNode()); }
  using Members = std::vector<ComPtr<IOlapMember>>;
  HRESULT addChildren(IOlapMember& of, VOlapTreeItem* parent);
  void addAll(Members, VOlapTreeItem* parent);  // in the order in which they are shown
  VOlapTreeItem* add(ComPtr<IOlapMember>, VOlapTreeItem* parent);
  ErrorCode addOffered(const RDOlapDimensionSelection&);
  void takeMark(VOlapTreeItem&);

  template <class F>
  void forEach(const Items&, F&&) const;  // with all that is loaded below them
  struct Levels {
    int top = -1, last = -1;  // -1: nothing is marked
  };
  Levels markedLevels() const;
  void takeUserMark();
  void toggle(VOlapTreeItem&);
  void mark(VOlapTreeItem&, int32_t relation);
  void unmark(VOlapTreeItem&);
  void showMarks();
  void openMarked(const Items&);
  // The next three complete the marks before they are written, as the head of this file tells. The top
  // members have level 0.
  bool fillGaps(const Items&, int level, int top);
  ErrorCode loadKept(const Items&, bool keepsAll) const;
  ErrorCode fillEnds(const Items&, int levelsBelow, bool& filled);
  ErrorCode write(RDOlapDimensionSelection&, bool singly);
  ErrorCode listMarks(const Items&, RDOlapDimensionSelection&) const;
  ErrorCode listSingly(const Items&, RDOlapDimensionSelection&) const;

  const Use use_;
  const bool useAliases_;
  int checkBox_ = 0;
  ComPtr<IOlapDimension> dimension_;
  bool isFiltered_ = false;  // The dimension has a filter, and gives only the members that are offered.

  uint32_t mode_ = RDOlapDimensionSelection::AllMembers;
  bool isChanged_ = false;
  std::map<std::string, int32_t> unseen_;  // marks of members that are not loaded, by their folded names
  // A double click takes the mark of its first press back.
  Marks beforePress_;
};

}  // namespace vr
