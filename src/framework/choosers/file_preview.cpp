// A thumbnail, as the summary of a document holds it. The low bytes come first.
//
//   -1         4 bytes   a format of the system's clipboard follows
//   3          4 bytes   a metafile picture; other formats are not shown
//   mapping    2 bytes
//   width      2 bytes
//   height     2 bytes
//   unused     2 bytes
//   the metafile
#include "framework/choosers/file_preview.h"

#include <cmath>
#include <filesystem>

#include "framework/app/message.h"
#include "framework/document/summary_info.h"
#include "platform/draw/dc.h"
#include "platform/draw/metafile.h"
#include "platform/storage/storage.h"
#include "platform/window/application.h"
#include "platform/window/screen_pixels.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr uint16_t kUnnamedPart = 0xFFFF;  // the id of a child window that nobody looks for
constexpr int32_t kScreenDots = 96;        // an inch, where a pixel is a unit
// The -1 and the 3 of the layout above. The explicit length is needed because a plain literal
// would end at the first zero byte.
constexpr std::string_view kMetafileThumbnail{"\xFF\xFF\xFF\xFF\3\0\0\0", 8};
// The width follows 4 + 4 + 2 bytes, and the metafile begins after the two unused bytes at 14.
constexpr size_t kWidthAt = 10, kHeightAt = 12, kMetafileAt = 16;

// False: it is no compound file, or has no summary.
bool readSummary(const std::string& path, SummaryInfo& summary) {
  // With an error code, a path that cannot be examined gives false instead of an exception.
  std::error_code unreadable;
  if (!std::filesystem::is_regular_file(path, unreadable)) return false;  // Even opening disturbs a pipe.
  ComPtr<IStorage> file;
  // Denying nothing lets other programs go on using the file. The pointer releases the storage on
  // return, so the summary has to be read completely here.
  return succeeded(StgOpenStorage(path, STGM_PRIORITY | STGM_SHARE_DENY_NONE | STGM_READ, file)) &&
         summary.ReadFromStorage(*file);
}

std::string propertiesText(const SummaryInfo& summary) {
  std::string text;
  uint32_t heading = textId::summaryHeadings;  // the first; the others follow in this order
  for (const std::string& value : {summary.GetTitle(), summary.GetSubject(), summary.GetAuthor(),
                                   summary.GetKeywords(), summary.GetComments()}) {
    if (!value.empty()) text += resourceText(heading) + "\r\n" + value + "\r\n\r\n";
    // Counts for an empty value too, or the later ones would get the wrong headings: without a
    // subject, the author still takes the third.
    ++heading;
  }
  return text;
}

// The largest size of the picture's shape that the room holds.
Size fitted(Size picture, Size room) {
  // Such a picture has no shape to keep, and a height of zero would be a divisor below.
  if (picture.cx <= 0 || picture.cy <= 0) return room;
  // Tries the full height first. In a room of 100 x 100, a picture of 100 x 200 gets the width 50
  // and fits. One of 200 x 100 would need 200, so it takes the full width and the height 50. The
  // lower limit of 1 keeps a very thin picture from vanishing.
  const int32_t width = MulDiv(room.cy, picture.cx, picture.cy);
  if (width < room.cx) return {std::max(width, 1), room.cy};
  return {room.cx, std::max(MulDiv(room.cx, picture.cy, picture.cx), 1)};
}

std::optional<Bitmap> drawThumbnail(std::string_view stored, Size room, double pixelsPerUnit) {
  // At least one byte must follow the header, so the reads of both words below stay inside the
  // string.
  if (stored.size() <= kMetafileAt || !stored.starts_with(kMetafileThumbnail)) return {};
  auto wordAt = [&](size_t at) {
    // Without the unsigned casts, a low byte of 0x80 or more would be extended by its sign and
    // spoil the high byte. The result is signed again: FF FF is -1, which fitted() treats as
    // having no shape.
    return int16_t(uint8_t(stored[at]) | uint8_t(stored[at + 1]) << 8);
  };
  const Size extent{wordAt(kWidthAt), wordAt(kHeightAt)};
  const std::optional<Metafile> metafile = Metafile::read(stored.substr(kMetafileAt), extent);
  if (!metafile) return {};
  const auto pixels = [&](int32_t units) {
    return std::max(int32_t(std::lround(units * pixelsPerUnit)), 1);
  };
  const Size size = fitted(extent, {pixels(room.cx), pixels(room.cy)});
  auto paper = std::make_shared<Bitmap>(size.cx, size.cy);
  // At 1.5 pixels per unit, a room 100 units wide gives 150 pixels, and the bitmap is marked with
  // 144 dots an inch. OnPaint turns that back into 150 * 96 / 144 = 100 units.
  paper->dpiX = paper->dpiY = pixels(kScreenDots);
  CDC::onBitmap(paper).PlayMetafile(*metafile, {0, 0, size.cx, size.cy});
  // The device was a temporary of the statement before, so the drawing is over when the bitmap is
  // moved out.
  return std::move(*paper);
}

}  // namespace

bool QMPreviewPicture::Create(uint32_t style, Rect place, CWnd* parent, uint16_t id) {
  return CreateEx(0, windowClass(), {}, style, place, parent, id);
}

void QMPreviewPicture::SetBitmap(std::optional<Bitmap> bitmap) {
  bitmap_ = std::move(bitmap);
  Invalidate();
}

void QMPreviewPicture::OnPaint(CDC& dc) {
  const Rect room = GetClientRect();
  // The whole area is filled even without a bitmap, so nothing of an earlier picture remains.
  dc.FillSolidRect(room, GetSysColor(COLOR_BTNFACE));
  if (!bitmap_) return;
  const Rect all{0, 0, bitmap_->width(), bitmap_->height()};
  const Rect shown{0, 0, MulDiv(all.right, kScreenDots, bitmap_->dpiX),
                   MulDiv(all.bottom, kScreenDots, bitmap_->dpiY)};
  // Half of the spare room goes to each side. For a bitmap larger than the room the offset is
  // negative, and both sides are cropped alike.
  dc.DrawBitmap(*bitmap_,
                shown.moved({(room.width() - shown.width()) / 2, (room.height() - shown.height()) / 2}), all);
}

// ---- The pane

bool QMFilePreview::Create(uint32_t style, Rect place, CWnd* parent, uint16_t id) {
  // The centring applies to the pane's own text, which is the excuse that refresh() sets.
  return CreateEx(0, windowClass(), {}, style | SS_CENTER | SS_CENTERIMAGE | SS_SUNKEN, place, parent, id);
}

Rect QMFilePreview::inside() const {
  return GetClientRect().inflated(-GetSystemMetrics(SM_CXBORDER), -GetSystemMetrics(SM_CYBORDER));
}

intptr_t QMFilePreview::OnMessage(const Msg& m) {
  switch (m.id) {
    case WM_CREATE: {
      // Neither child is created visible; refresh() decides which of them appears.
      constexpr uint32_t kTextStyle = WS_CHILD | WS_VSCROLL | ES_READONLY | ES_MULTILINE;
      // Answering WM_CREATE with -1 makes the creation of the whole pane fail.
      if (!properties_.CreateEx(0, properties_.windowClass(), {}, kTextStyle, {}, this, kUnnamedPart) ||
          !picture_.Create(WS_CHILD, {}, this, kUnnamedPart))
        return -1;
      refresh();
      break;
    }
    case WM_SIZE:
      properties_.MoveWindow(GetClientRect());
      picture_.MoveWindow(inside());
      // Drawn anew from the stored bytes, so a resized pane stays sharp without reading the file
      // again.
      showThumbnail();
      break;
    // The base class gets the message as well, so the properties and the excuse share one font.
    case WM_SETFONT: properties_.SendMessage(m.id, m.wParam, m.lParam); break;
  }
  return CStatic::OnMessage(m);
}

void QMFilePreview::SetFile(std::string path) {
  path_ = std::move(path);
  refresh();
}

void QMFilePreview::SetMode(Mode mode) {
  // exchange() returns the former mode. Setting the same mode again does not read the file again.
  if (std::exchange(mode_, mode) != mode) refresh();
}

void QMFilePreview::refresh() {
  SummaryInfo summary;
  const bool found = readSummary(path_, summary);
  thumbnail_ = found && mode_ == Mode::Thumbnail ? summary.GetThumbnail() : "";
  const std::string text = found && mode_ == Mode::Properties ? propertiesText(summary) : "";
  properties_.SetWindowText(text);
  properties_.ShowWindow(text.empty() ? SW_HIDE : SW_SHOWNA);
  // Must come before the excuse is chosen, which depends on whether the picture now has a bitmap.
  showThumbnail();
  const uint32_t excuse =
      mode_ == Mode::Properties ? textId::summaryNotAvailable : textId::previewNotAvailable;
  SetWindowText(text.empty() && !picture_.GetBitmap() ? resourceText(excuse) : "");
}

void QMFilePreview::showThumbnail() {
  picture_.SetBitmap(drawThumbnail(thumbnail_, inside().size(), PixelsPerUnit(*this)));
  // SW_SHOWNA shows the window without activating it.
  picture_.ShowWindow(picture_.GetBitmap() ? SW_SHOWNA : SW_HIDE);
}

}  // namespace vr
