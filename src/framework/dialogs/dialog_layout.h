// Controls that follow their dialog's size by anchors, where the template's own rules cannot say it.
#pragma once
#include <deque>

#include "platform/window/window.h"

namespace vr {

// The fractions of the dialog's added width that are added to a control's left and right edges.
struct QMHorzAnchor {
  float leading = 0, trailing = 0;
  static const QMHorzAnchor Fixed, Move, Stretch;
};
inline constexpr QMHorzAnchor QMHorzAnchor::Fixed{0, 0}, QMHorzAnchor::Move{1, 1},
    QMHorzAnchor::Stretch{0, 1};

// The fractions of the dialog's added height that are added to a control's top and bottom edges.
struct QMVertAnchor {
  float leading = 0, trailing = 0;
  static const QMVertAnchor Fixed, Move, Stretch;
};
inline constexpr QMVertAnchor QMVertAnchor::Fixed{0, 0}, QMVertAnchor::Move{1, 1},
    QMVertAnchor::Stretch{0, 1};

struct QMLayoutItem {
  uint16_t id;
  QMHorzAnchor across;
  QMVertAnchor down;
  Rect captured;  // where it stood in the dialog of the initial size
};

class QMDialogLayout {
 public:
  explicit QMDialogLayout(CWnd& dialog) : dialog_(dialog) {}
  // Puts the item behind all others, or in front of them. That only matters if a control was added twice: the
  // one behind the other counts.
  void Add(const QMLayoutItem&, bool atEnd);
  bool IsEmpty() const { return items_.empty(); }
  void SetInitialSize(Size client);
  // Moves the controls for this size of the client area; a smaller one counts as the initial size. The first
  // call notes where they stand. Nothing moves before SetInitialSize, or as long as one of them was never
  // found.
  void Resize(Size client);

 private:
  bool CaptureControls();

  CWnd& dialog_;
  Size initial_;
  std::deque<QMLayoutItem> items_;
  bool captured_ = false;
};

}  // namespace vr
