// A tree that has its owner fill it: the top level when it is created, and a branch when it is first opened.
#pragma once
#include "framework/base/error.h"
#include "framework/controls/tree_control.h"

namespace vr {

class VSimpleTree;

// The user is shown the errors that it answers.
class VSimpleTreeOwner {
 public:
  virtual ~VSimpleTreeOwner() = default;
  virtual ErrorCode FillRoot(VSimpleTree&) = 0;                 // After an error the tree is not created.
  virtual ErrorCode FillChildren(VSimpleTree&, HTREEITEM) = 0;  // After an error the branch stays closed.
};

class VSimpleTree : public QMTreeCtrl {
 public:
  explicit VSimpleTree(VSimpleTreeOwner& owner) : owner_(owner) {}

 protected:
  intptr_t OnMessage(const Msg&) override;
  bool OnItemExpanding(HTREEITEM, bool expanding) override;

 private:
  VSimpleTreeOwner& owner_;
};

}  // namespace vr
