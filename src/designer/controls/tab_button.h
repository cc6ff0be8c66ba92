// One tab of a VTabButtonStrip.
#pragma once
#include "platform/window/controls.h"

namespace vr {

class VTabButtonStrip;

class VTabButton : public CButton {
 public:
  explicit VTabButton(VTabButtonStrip& strip) : strip_(strip) {}
  std::string_view GetClassName() const { return "OrvathTabButton"; }
  uint16_t GetId() const { return GetDlgCtrlID(); }

  // ---- Selecting. All but SetSelectedFlag deselect the other tabs, and lay the strip out.
  void Select() { SetSelected({.notify = true}); }
  void SelectQuietly() { SetSelected({}); }
  struct Selection {
    bool selected = true;
    bool notify = false;  // The strip's owner hears of it.
  };
  void SetSelected(Selection);
  void SetSelectedFlag(bool);
  bool IsSelected() const { return selected_; }

  void SetUserData(uintptr_t data) { userData_ = data; }
  uintptr_t GetUserData() const { return userData_; }
  void SetPartial(bool);  // Says that the tab is cut off at its right end.
  bool IsPartial() const { return partial_; }

  // ---- The label and its room, in pixels. The strip shows changes with its next Layout.
  // A text that is too wide keeps its beginning and its end, with "..." between them.
  void SetLabel(std::string_view);
  const std::string& GetLabel() const { return label_; }
  struct Measures {
    Rect tab, text;
  };
  static Measures Measure(std::string_view label);
  void Remeasure();  // Both rectangles fit the label again.
  void SetTabRect(Rect tab) { measures_.tab = tab; }
  void SetTextRect(Rect text) { measures_.text = text; }
  int GetWidth() const { return measures_.tab.width(); }
  // The tab's window, for this top left corner. Selected, it is one pixel larger to the left, top and right.
  Rect GetRectAt(Point) const;
  Rect GetDrawRect() const { return GetRectAt(cornerInWindow()); }  // in its own coordinates, uncut
  Rect GetTextDrawRect() const;

  void Redraw() { Invalidate(); }
  bool DrawItem(DRAWITEMSTRUCT&) override;

 protected:
  virtual void Paint(CDC&);
  virtual void PaintNormal(CDC&);
  virtual void PaintSelected(CDC&);
  virtual void PaintPartial(CDC&);
  bool OnChildNotify(const Msg&, intptr_t& answer) override;

 private:
  Point cornerInWindow() const { return selected_ ? Point{1, 1} : Point{}; }
  void paintEdges(CDC&) const;
  void paintLabel(CDC&) const;

  VTabButtonStrip& strip_;
  bool selected_ = false, partial_ = false;
  uintptr_t userData_ = 0;
  std::string label_;
  Measures measures_;
};

}  // namespace vr
