// The trees beside the text of a formula editor: fields, functions and operators. Whether they are sorted,
// and which of their branches are open, is remembered until the program ends.
#pragma once
#include <array>
#include <functional>
#include <optional>

#include "designer/controls/simple_tree.h"
#include "framework/dialogs/dialog_frame.h"

namespace vr {

enum class FormulaTree : uint8_t { Fields, Functions, Operators };

struct FormulaTreeSource {
  VSimpleTreeOwner& branches;                               // fills those that are opened
  std::function<ErrorCode(QMTreeCtrl&, bool sorted)> fill;  // in place of what the tree shows
};

class FormulaEditorTrees {
 public:
  using Sources = std::array<FormulaTreeSource, 3>;

  FormulaEditorTrees(CFrameWnd& frame, const Sources&);

  bool Create();             // Docks them one below the other. False: an error was shown.
  void Refill(FormulaTree);  // All three keep their open branches. Failures are shown.
  void RefillAll();
  void ToggleSorted();
  static bool AreSorted();
  void RememberBranches() const;

  QMTreeCtrl& GetTree(FormulaTree which) { return panes_[size_t(which)].tree; }
  ChildHostBar& GetBar(FormulaTree which) { return panes_[size_t(which)].bar; }
  std::optional<FormulaTree> Find(uintptr_t id) const;  // by the control's id
  std::optional<FormulaTree> GetFocused() const;

 private:
  // A source that fails has filled its tree as far as it could.
  struct Pane : private VSimpleTreeOwner {
    Pane(CFrameWnd& frame, uint16_t id, const FormulaTreeSource& from)
        : source(from), bar(&frame, id, &tree) {}
    ErrorCode FillRoot(VSimpleTree&) override { return 0; }  // `source.fill` does that.
    ErrorCode FillChildren(VSimpleTree& shown, HTREEITEM item) override {
      const ErrorCode e = source.branches.FillChildren(shown, item);
      if (AreSorted()) shown.SortChildren(item);
      return e;
    }

    const FormulaTreeSource source;
    VSimpleTree tree{*this};
    ChildHostBar bar;
  };

  void fill(Pane&);

  CFrameWnd& frame_;
  std::array<Pane, 3> panes_;
};

}  // namespace vr
