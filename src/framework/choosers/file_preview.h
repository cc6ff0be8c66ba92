// The pane of a file dialog that shows what a file tells about itself: the picture of its first page, or its
// properties.
#pragma once
#include <optional>

#include "platform/draw/bitmap.h"
#include "platform/window/controls.h"

namespace vr {

// Shows a picture in its middle. One with more dots an inch than 96 is made for a fine screen.
class QMPreviewPicture : public CWnd {
 public:
  using CWnd::Create;
  bool Create(uint32_t style, Rect, CWnd* parent, uint16_t id);
  void SetBitmap(std::optional<Bitmap>);
  const std::optional<Bitmap>& GetBitmap() const { return bitmap_; }

 protected:
  void OnPaint(CDC&) override;

 private:
  std::optional<Bitmap> bitmap_;
};

// A file without what is asked for gives a text that says so, never a message. Only regular files are read,
// and none stays open.
class QMFilePreview : public CStatic {
 public:
  enum class Mode { Thumbnail, Properties };

  using CWnd::Create;
  bool Create(uint32_t style, Rect, CWnd* parent, uint16_t id);
  void SetFile(std::string path);
  void SetMode(Mode);
  Mode GetMode() const { return mode_; }

 protected:
  intptr_t OnMessage(const Msg&) override;

 private:
  Rect inside() const;
  void refresh();
  void showThumbnail();

  Mode mode_ = Mode::Thumbnail;
  std::string path_;
  std::string thumbnail_;  // as it is stored, to be drawn again for another size
  CEdit properties_;
  QMPreviewPicture picture_;
};

}  // namespace vr
