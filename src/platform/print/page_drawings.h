// What was drawn on pages, so that another thread can draw it on a PDF.
#pragma once
#include <memory>
#include <memory_resource>
#include <optional>
#include <span>
#include <vector>

#include "platform/draw/bitmap.h"
#include "platform/draw/target.h"

namespace vr {

class PdfTarget;

size_t sizeInMemory(const Bitmap&);  // with the file that it came from

class PageDrawings {
 public:
  void beginPage() { steps_.push_back(BeginPage); }
  void endPage() { steps_.push_back(EndPage); }
  void setClip(const Clip*);
  void fill(const Path&, const Fill&);
  void stroke(const Path&, const Stroke&);
  void text(const GlyphRun&);
  void picture(const Bitmap&, Rect from, const Transform& to, uint32_t operation);

  size_t size() const { return size_; }  // bytes, roughly
  void drawOn(PdfTarget&) const;
  void clear();  // The memory stays for the next drawings.

 private:
  enum Step : uint8_t { BeginPage, EndPage, SetClip, FillArea, StrokeLine, DrawText, DrawPicture };
  struct Outline {
    std::span<const Path::Verb> verbs;
    std::span<const PointF> points;
  };
  struct Area {
    Outline outline;
    Fill fill;
  };
  struct Line {
    Outline outline;
    Stroke stroke;
  };
  struct Picture {
    Bitmap pixels;
    Rect from;
    Transform to;
    uint32_t operation;
  };

  template <class T>
  std::span<const T> keep(std::span<const T>);
  Outline keep(const Path&);

  std::vector<Step> steps_;  // Each takes the next entry of its list.
  std::vector<std::optional<Clip>> clips_;
  std::vector<Area> areas_;
  std::vector<Line> lines_;
  std::vector<GlyphRun> texts_;
  std::vector<Picture> pictures_;

  // What the spans of all entries refer to. More than the room comes from the heap, until it is cleared.
  static constexpr size_t kRoom = 100'000;
  const std::unique_ptr<std::byte[]> room_ = std::make_unique_for_overwrite<std::byte[]>(kRoom);
  std::pmr::monotonic_buffer_resource memory_{room_.get(), kRoom};
  size_t size_ = 0;
};

}  // namespace vr
