// Keeps the controls of an open dialog where the rules of its template put them. For the files of this
// folder.
#pragma once
#include "platform/window/dialog_scroller.h"
#include "platform/window/internal.h"

namespace vr {

// Lets the Tab key go from `after` to the fields within `all`. Answers the first of them; null: there are
// none.
QWidget* continueTabOrder(QWidget* after, QWidget* all);

class DialogPlaces {
 public:
  DialogPlaces(QWidget& dialog, DialogTemplate);
  const DialogTemplate& form() const { return form_; }
  Rect pixels(Rect units) const;
  Size leastUnits() const { return layout({}).units; }

  void addControl(std::weak_ptr<Peer> control) {
    controls_.push_back({std::move(control)});
  }                    // in the template's order
  void begin();        // gives the dialog its size and the controls their places
  void fitContents();  // makes room for what the program has put into the controls
  void followSize();   // of a resizable dialog, a page or a panel
  // See CDialog::PlaceOver. `needed` is in dialog units.
  bool placeOver(uint16_t id, Peer& child, Size needed);

 private:
  struct Control {
    std::weak_ptr<Peer> peer;
    Rect place;                               // where it was put the last time
    std::vector<std::weak_ptr<Peer>> covers;  // the windows that were placed over it
  };

  DialogLayout layout(Size units) const;
  Size presentUnits() const;
  DialogLayout presentLayout() const;
  int unitsAcross(double pixels) const;
  bool isFixed() const;
  void noteContent(ControlTemplate&, Peer&) const;
  void setSize(Size units);
  void place(const DialogLayout&);
  QWidget* lastTabStopUpTo(const Control&) const;
  static void placeCovers(const Control&, Peer& covered);

  QWidget& dialog_;
  DialogTemplate form_;
  std::vector<Control> controls_;
  double unitX_, unitY_;  // pixels of a dialog unit
  Size given_;            // the size that the layout gave the dialog last, in units
  DialogScroller scroller_;
};

}  // namespace vr
