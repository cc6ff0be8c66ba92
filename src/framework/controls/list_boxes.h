// Lists that help with rows which are too wide for them.
#pragma once
#include <optional>

#include "framework/controls/relay_tool_tip.h"
#include "framework/controls/row_widths.h"
#include "platform/window/controls.h"

namespace vr {

// A row that is cut shows its whole text in a tip that lies over it.
class QMToolTipListBox : public CListBox, public ToolTipOwner {
 public:
  using CListBox::ItemFromPoint;
  virtual int ItemFromPoint(Point) const;  // -1: no row is there
  // What is seen of the row while the list is not scrolled sideways, widened to hold its text.
  virtual Rect GetItemTipRect(int index) const;
  // Where the row's tip lies, within the screen. Nothing: its text fits, or there is no such row.
  std::optional<Rect> ItemTipScreenRect(int index) const;
  // The tool tip gets its window with the first key or mouse message.
  QMRelayToolTip& GetToolTip() { return tip_; }

  int OnToolHitTest(Point, TOOLINFO&) const override;
  bool PreTranslateMessage(const Msg&) override;

 protected:
  intptr_t OnMessage(const Msg&) override;
  void OnNeedText(NMTTDISPINFO&);

 private:
  QMRelayToolTip tip_;
};

// A list that scrolls sideways as far as its widest row needs.
class QMExtentListBox : public QMToolTipListBox {
 public:
  int MeasureText(std::string_view) const;  // the pixels that a row with this text needs

 protected:
  intptr_t OnMessage(const Msg&) override;

 private:
  intptr_t addRow(const Msg&);
  intptr_t deleteRow(const Msg&);
  void measureAllRows();
  void setWidest(int);

  RowWidths widths_;
  int widest_ = 0;
};

}  // namespace vr
