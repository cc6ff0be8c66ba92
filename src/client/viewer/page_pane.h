// One page of a report on a grey ground, with scroll bars when it is larger than the window.
//
//   pane.CreateEx(0, "", "", PagePane::kStyle, {}, this, kPane);
//   pane.ShowPage(source.GetPage({}, 2));
//
// Places on the page are in twips, from the corner of its printable area, as page_reader_api.h has them.
#pragma once
#include <functional>

#include "output/content/page_reader_api.h"
#include "platform/window/style.h"
#include "platform/window/tool_tips.h"
#include "platform/window/window_scroller.h"

namespace vr::client {

// The page with its margins, on white paper.
std::shared_ptr<Bitmap> PictureOf(const PageContent&, double dotsPerInch);

class PagePane : public CWnd {
 public:
  static constexpr uint32_t kStyle = WS_CHILD | WS_VISIBLE | WS_HSCROLL | WS_VSCROLL;
  static constexpr int kSmallestZoom = 25, kLargestZoom = 400;

  void ShowPage(PageContent);  // from its top
  const PageContent& GetPage() const { return page_; }
  void ScrollTo(const Rect&);  // Does nothing if the place is in view from top to bottom.
  void ScrollToEnd();
  // A text that was found, in colour and in view until another page is shown.
  void Mark(std::vector<Rect>);
  // The first page decides, and one whose report begins with another zoom than the report before. A page that
  // fits the window follows its size.
  void SetZoom(int percent);                // the nearest possible, from now on
  void ForgetZoom() { startingZoom_ = 0; }  // The next page decides again.
  int GetZoom() const { return zoom_; }

  // A double click at a place on the page.
  std::function<void(Point)> onDoubleClick;
  std::function<void(const std::string& link)> onLink;  // A click on an object that has one.
  // Whether a double click opens something at the place. The pointer says so.
  std::function<bool(Point)> opens;
  // Somebody scrolls on beyond the end of the page (1) or its beginning (-1), by the keys or the wheel.
  std::function<void(int step)> onTurn;

 protected:
  intptr_t OnMessage(const Msg&) override;
  void OnPaint(CDC&) override;

 private:
  int dotsPerInch() const { return kScreenDots * zoom_ / 100; }
  Point sheetOrigin() const;  // in the content of the window, in pixels
  Point placeAt(Point pixel) const;
  std::string linkAt(Point pixel) const;
  void showPointer(Point pixel);
  void showTip(const Msg& mouse);
  void hideTip();
  void scrollByKey(uint16_t key);
  void scrollByWheel(int turned);
  int fittingZoom() const;
  Size pictureSize() const;
  void draw();
  void drawPicture();
  void drawMarks();
  void fit();

  static constexpr int kScreenDots = 96, kGap = 12;  // The gap lies around the page.
  PageContent page_;
  std::shared_ptr<Bitmap> picture_;
  double screenScale_ = 1,
         pictureScale_ = 1;  // Pixels a unit: of the screen it was drawn for, and of the picture.
  std::vector<Rect> marked_;
  int zoom_ = 100;
  int16_t startingZoom_ = 0;  // percent or a StartingZoom, from the page that decided
  bool fitsWindow_ = false;
  WindowScroller scroller_{*this, {1, 1}, {}};
  int turnedBeyond_ = 0;  // by the wheel, since the page has reached that end
  CToolTipCtrl tips_;
  std::string tip_;  // of the object under the mouse
};

}  // namespace vr::client
