// The design of a report or a subreport: its sections as bands with their descriptions in a gutter, and the
// objects on them. It keeps only handles and rectangles. What a person does goes to the interfaces for design
// hosts, and what they change comes back as notices, which say what must be painted anew.
//
// Points and rectangles are twips of the surface, from the corner of the first band, unless they are called
// pixels.
#pragma once
#include <memory>
#include <optional>
#include <string>

#include "client/DReport.h"
#include "designer/design_host.h"
#include "designer/surface/bands.h"
#include "designer/surface/gesture.h"
#include "designer/surface/scale.h"
#include "designer/surface/selection.h"
#include "designer/surface/text_editing.h"
#include "platform/window/style.h"
#include "platform/window/tool_tips.h"
#include "platform/window/tracker.h"
#include "platform/window/window_scroller.h"

class Surface : public vr::CWnd {
 public:
  static constexpr uint32_t kStyle =
      vr::WS_CHILD | vr::WS_VISIBLE | vr::WS_TABSTOP | vr::WS_HSCROLL | vr::WS_VSCROLL;
  static constexpr int kLeastZoom = 50, kMostZoom = 400, kZoomStep = 25;  // percent

  Surface(DesignHost&, vr::client::Report);

  DesignHost& host;
  Selection selection;
  std::unique_ptr<TextEditing> text;  // null: no text is edited in place

  vr::client::Report report() const { return report_; }
  vr::client::DReport design() const { return report_.as<vr::client::DReport>(); }
  const Bands& bands();  // as the report is now
  void readAgain();      // after a change that the report does not tell, such as of the user's options

  // Where the last click was: the section, or its description in the gutter.
  vr::client::Section section();
  vr::Point lastClick() const { return lastClick_; }  // in the section
  void noteClick(vr::Point pixel);

  int zoom() const { return scale_.percent(); }
  void setZoom(int percent);  // the nearest step
  const Scale& scale() const { return scale_; }
  void show(const vr::client::ReportObject&);  // scrolls until it can be seen
  // One step towards a mouse outside the window, while something is dragged.
  void scrollTowards(vr::Point pixel) { scroller_.AutoScroll(pixel); }

  void editText(const vr::client::ReportObject&, vr::Point pixel);  // with the caret there
  void endEditing();  // Whatever needs the report as it is written, or works on objects, ends it first.

  // The mouse is the gesture's, until the button is released or the user gives up.
  void begin(std::unique_ptr<Gesture>);
  void giveUp();
  bool isDragging() const { return gesture_ != nullptr; }
  void onMove(vr::Point pixel, uintptr_t keys);  // Also for a drag from another window, as is the next one.
  void onRelease(vr::Point pixel, uintptr_t keys);
  // Does something through DesignHost::run, and selects the objects that it inserts.
  void insert(const std::function<void()>& work);

  vr::Point origin() const;  // the pixel of the first band's corner; it may lie outside
  vr::Rect pixelsOf(const vr::Rect& twips) const { return scale_.toPixels(twips).moved(origin()); }
  vr::Point twipsAt(vr::Point pixel) const { return scale_.toTwips(pixel - origin()); }
  bool isOnPaper(vr::Point pixel) const;  // not on the headings
  // The nearest point on the grid of the section, if the user wants a grid. Without a section, that of the
  // one there is meant.
  vr::Point snapped(vr::Point);
  vr::Point snapped(vr::Point, const Band&);
  vr::Point cornerFor(vr::Size, vr::Point at);  // of a new object: on the paper if there is room

  // The frame of a selected object, with its handles: in pixels.
  vr::CRectTracker frameOf(const vr::client::ReportObject&);

  // For tests: where a text is shown, in pixels. It is a section's description, an object's name, text or
  // tip, or the name of its field.
  std::optional<vr::Rect> find(std::string_view shownText);
  std::string shownTip() const { return tips_.IsWindowVisible() ? tips_.GetWindowText() : ""; }

 protected:
  intptr_t OnMessage(const vr::Msg&) override;
  void OnPaint(vr::CDC&) override;

 private:
  void onChange(const Change&);
  void repaint(const vr::Rect& twips);
  void settle();  // once the report is done with its changes
  void selectShown(std::vector<vr::client::ReportObject>);
  void fit();  // the headings and the scroll bars, to the window and the report
  void onPress(vr::Point pixel, uintptr_t keys);
  void beginHeld(vr::Point pixel);
  void onTimer();
  bool canEdit(const vr::client::ReportObject&);
  void onDoubleClick(vr::Point pixel);
  void onWheel(int turned, bool zooms);
  void onContextMenu(vr::Point onScreen);
  bool onKey(uintptr_t key);
  void notePlace(const Place&);
  bool selectNeighbour(bool before);
  bool placeByKeyboard();
  void finishGesture();
  void updateTip(const vr::Msg& move);
  void drawContent(vr::CDC&);
  void drawObject(vr::CDC&, const PlacedObject&);
  void drawHeadings(vr::CDC&);

  vr::client::Report report_;
  Scale scale_;
  vr::WindowScroller scroller_;
  std::optional<Bands> bands_;               // nothing: the report must be read first
  std::unique_ptr<Gesture> gesture_, held_;  // The second one begins when the mouse has moved a little.
  vr::Point pressed_;                        // the pixel
  // The object under the pressed button, if it was selected already.
  vr::client::ReportObject clicked_;
  vr::client::Section section_;
  vr::Point lastClick_;
  std::vector<vr::client::ReportObject>* inserted_ = nullptr;  // while something is inserted
  bool isSettling_ = false;                                    // A message that calls settle() is under way.
  bool isOutdated_ = true;                                     // All must be painted anew.
  vr::CToolTipCtrl tips_;
  std::string tip_;
  vr::Rect tipBox_;
  std::unique_ptr<Changes> changes_;
};
