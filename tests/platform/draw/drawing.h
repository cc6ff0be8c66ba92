// Small drawings as text: one character a pixel.
#pragma once
#include <functional>
#include <string>

#include "platform/draw/bitmap.h"
#include "platform/draw/dc.h"
#include "platform/draw/target.h"

// Smoothing an edge between two of these would give another shade and show up as '+' in the text.
constexpr vr::Color kBlack = vr::rgb(0, 0, 0), kWhite = vr::rgb(255, 255, 255), kRed = vr::rgb(255, 0, 0),
                    kGreen = vr::rgb(0, 255, 0), kBlue = vr::rgb(0, 0, 255), kYellow = vr::rgb(255, 255, 0);

// # black, . white, r g b y, + anything else; a line a row.
std::string asText(const vr::Bitmap&);
// The tests count on a white ground: pixels that draw leaves alone have to come out as '.'.
std::string drawn(vr::Size, const std::function<void(vr::CDC&)>&);

// A negative height gives the size of the letters: -1200 reaches a target as a run of size 1200.
vr::LOGFONT fontOf(std::string_view face, int32_t height);

// Notes what a target is given.
struct Notes : vr::DrawTarget {
  // Owns copies of what a GlyphRun held, so that it can be examined after the drawing call is
  // over.
  struct Run {
    std::string face;
    std::u32string text;
    vr::PointF origin, direction;
    std::vector<double> positions;
    double size, width;
  };
  explicit Notes(int dpi = 96, vr::DeviceInfo::Technology kind = vr::DeviceInfo::Printer) {
    info.technology = kind;
    info.dpiX = info.dpiY = dpi;
    // Larger than the widest area the tests play into, 5760 by 1440 dots.
    info.size = {10000, 10000};
  }
  const vr::DeviceInfo& device() const override { return info; }
  // Adds 1 for a clip that is set and 0 for a null pointer.
  void setClip(const vr::Clip* clip) override { clips += clip != nullptr; }
  // Keeps the bounds alone, one entry for each filled path, so that a test can count the fills.
  void fill(const vr::Path& area, const vr::Fill&) override { fills.push_back(area.bounds()); }
  void stroke(const vr::Path&, const vr::Stroke&) override {}
  void text(const vr::GlyphRun& r) override {
    runs.push_back({r.face->family,
                    {r.characters.begin(), r.characters.end()},
                    r.origin,
                    r.direction,
                    {r.positions.begin(), r.positions.end()},
                    r.size,
                    r.width});
  }
  void picture(const vr::Bitmap&, vr::Rect, const vr::Transform&, uint32_t) override {}
  vr::DeviceInfo info;
  std::vector<Run> runs;
  std::vector<vr::RectF> fills;
  int clips = 0;
};
