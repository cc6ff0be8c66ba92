/*
 * Keeps one set of drawing tools and resource bitmaps for the whole process, and converts between
 * twips and screen pixels. Tools are made on first request under the common lock and handed out as
 * copies, so freeing them does not disturb a caller. Bitmaps are handed out by address and
 * counted, so each successful GetSharedBitmap needs its own ReleaseSharedBitmap. The conversions
 * go through one display context whose mapping is set up at its first use.
 */
#include "framework/draw/shared_gdi.h"

#include <map>

#include "framework/app/lock.h"
#include "framework/app/system.h"
#include "framework/base/user_language.h"
#include "framework/draw/draw_context.h"
#include "platform/draw/bitmap.h"
#include "platform/draw/font.h"
#include "platform/window/application.h"
#include "platform/window/image_list.h"

namespace vr {
namespace {

// Nothing here belongs to the toolkit, so it may be made before its application and end after it.
struct Shared {
  struct Tools {
    std::optional<Brush> windowBrush;
    std::optional<Pen> highlightPen, shadowPen, buttonTextPen;
    std::optional<LOGFONT> dialogFont;
    std::optional<TEXTMETRIC> dialogFontMetrics;
  };
  struct CountedBitmap {
    Bitmap bitmap;
    uint32_t uses = 0;
  };

  QMCriticalSection lock;
  Tools tools;
  std::map<uint16_t, CountedBitmap> bitmaps;
};

Shared& shared() {
  static Shared& all = *new Shared;  // windows may give their bitmaps back while the program ends
  return all;
}

template <class T, class Make>
T sharedTool(std::optional<T> Shared::Tools::*which, Make make) {
  // The lock is held while make runs, and the maker of the dialog font's metrics comes back here
  // for the font itself. The lock must therefore let the same thread in twice.
  QMConditionalLock guard(shared().lock);
  std::optional<T>& tool = shared().tools.*which;
  if (!tool) tool = make();
  return *tool;
}

Pen sharedPen(std::optional<Pen> Shared::Tools::*which, int systemColour) {
  return sharedTool(which, [=] { return Pen{.color = GetSysColor(systemColour)}; });
}

LOGFONT makeDialogFont() {
  constexpr int32_t kNinePoints = 180;
  const CDC display = CDC::forMeasuring();  // has the system's font
  const TEXTMETRIC system = display.GetTextMetrics();
  // A negative height asks for the size of the em: at 96 pixels an inch, 180 twips are 12 pixels,
  // which gives -12.
  LOGFONT font{.height = -TwipsToPixels({0, kNinePoints}).y, .charSet = system.charSet};
  // Japanese is tested first, so that it gets its own face even where double-byte characters are
  // enabled. Other double-byte systems keep the face and character set of the system's font.
  if (isUserLanguageJapanese()) {
    font.faceName = "ＭＳ Ｐゴシック";
    font.charSet = SHIFTJIS_CHARSET;
  } else if (GetSystemMetrics(SM_DBCSENABLED)) {
    font.faceName = display.GetTextFace();
  } else {
    // Integer arithmetic rounds this down: a system cell of 16 gives 64 / 5 = 12.
    font.height = system.height * 4 / 5;  // A cell's height; the negative one above is an em's.
    font.faceName = "MS Sans Serif";
  }
  return font;
}

}  // namespace

Brush GetSharedWindowBrush() {
  return sharedTool(&Shared::Tools::windowBrush, [] { return Brush{.color = GetSysColor(COLOR_WINDOW)}; });
}
Pen GetSharedHighlightPen() {
  return sharedPen(&Shared::Tools::highlightPen, COLOR_BTNHIGHLIGHT);
}
Pen GetSharedShadowPen() {
  return sharedPen(&Shared::Tools::shadowPen, COLOR_BTNSHADOW);
}
Pen GetSharedButtonTextPen() {
  return sharedPen(&Shared::Tools::buttonTextPen, COLOR_BTNTEXT);
}
LOGFONT GetSharedDialogFont() {
  return sharedTool(&Shared::Tools::dialogFont, makeDialogFont);
}

TEXTMETRIC GetSharedDialogFontMetrics() {
  return sharedTool(&Shared::Tools::dialogFontMetrics, [] {
    CDC display = CDC::forMeasuring();
    display.SelectFont(GetSharedDialogFont());
    return display.GetTextMetrics();
  });
}

void FreeSharedGdiResources() {
  QMConditionalLock guard(shared().lock);
  // The next request makes a tool afresh, and so picks up the system colours of that time. Bitmaps
  // stay, because callers still hold their addresses.
  shared().tools = {};
}

// ---- Bitmaps

const Bitmap* GetSharedBitmap(uint16_t resourceId, bool systemColours) {
  QMConditionalLock guard(shared().lock);
  auto& bitmaps = shared().bitmaps;
  auto found = bitmaps.find(resourceId);
  if (found == bitmaps.end()) {
    const std::string name = std::to_string(resourceId);
    std::optional<Bitmap> loaded = systemColours ? QMLoadSysColorBitmap(name) : LoadBitmap(name);
    // A failed load leaves no entry behind, so a later request tries again.
    if (!loaded) return nullptr;
    found = bitmaps.emplace(resourceId, Shared::CountedBitmap{std::move(*loaded)}).first;
  }
  // A new entry starts at 0, so first and later requests are counted here alike. Entries of a map
  // do not move, which keeps the returned address good until the last release.
  ++found->second.uses;
  return &found->second.bitmap;
}

bool ReleaseSharedBitmap(const Bitmap* bitmap) {
  if (!bitmap) return true;
  QMConditionalLock guard(shared().lock);
  auto& bitmaps = shared().bitmaps;
  // The caller gives back an address and no resource id, so the entry is found by comparing
  // addresses.
  auto found = std::ranges::find_if(bitmaps, [&](auto& entry) { return &entry.second.bitmap == bitmap; });
  if (found == bitmaps.end()) return false;
  if (!--found->second.uses) bitmaps.erase(found);
  return true;
}

// ---- Twips on the screen

void SetTwipsMapping(CDC& dc, int32_t zoomPercent) {
  // The mode comes first, since the fixed mapping modes ignore the extents set below. At 96 pixels
  // an inch and a zoom of 150, 1440 twips are mapped to 144 pixels.
  dc.SetMapMode(MM_ANISOTROPIC);
  dc.SetWindowExt({kTwipsPerInch, kTwipsPerInch});
  dc.SetViewportExt(
      {dc.GetDeviceCaps(LOGPIXELSX) * zoomPercent / 100, dc.GetDeviceCaps(LOGPIXELSY) * zoomPercent / 100});
}

CDC CreateDisplayIC() {
  CDC display = CDC::forMeasuring();
  SetTwipsMapping(display);
  return display;
}

// Only converts points, which any thread may do.
static const CDC& displayInTwips() {
  static const CDC display = CreateDisplayIC();
  return display;
}

Point TwipsToPixels(Point twips) {
  return displayInTwips().LPtoDP(twips);
}

Point PixelsToTwipsPoint(Point pixels) {
  const Point twips = displayInTwips().DPtoLP(pixels);
  return {std::max(twips.x, 0), std::max(twips.y, 0)};
}

int32_t PixelsToTwipsWidth(uint16_t pixels) {
  // Any width but 0 gives at least 1 twip, so that something visible does not vanish in rounding.
  // The 1 passed for the height has no influence on x.
  return pixels ? std::max(PixelsToTwipsPoint({pixels, 1}).x, 1) : 0;
}

int32_t PixelsToTwipsHeight(uint16_t pixels) {
  return pixels ? std::max(PixelsToTwipsPoint({1, pixels}).y, 1) : 0;
}

}  // namespace vr
