// The views of a report by the texts that viewers keep in their links and send back.
#pragma once
#include <algorithm>
#include <cstdint>
#include <string>

#include "platform/base/types.h"

namespace vr {

// "2-1-4": a group, by the numbers of its path.
template <class Numbers>
std::string pathText(const Numbers& path) {
  std::string text;
  for (const auto number : path) text += (text.empty() ? "" : "-") + std::to_string(number);
  return text;
}

inline std::string nameInView(std::string name) {
  std::erase(name, ':');
  return name;
}

// ":NAME:2-1:3:1440-720": the subreport at that place of page 3, which shows the group 2-1. Without the path
// the page shows the whole report. The place finds the subreport; its name decides where several begin.
inline std::string subreportText(std::string name, const std::string& group, uint32_t page, Point place) {
  return ':' + nameInView(std::move(name)) + ':' + (group.empty() ? "" : group + ':') + std::to_string(page) +
         ':' + std::to_string(place.x) + '-' + std::to_string(place.y);
}

// A bit beside those of VRValueFormatType, for viewers that draw pages with drawPage: charts and maps come as
// outlines and texts, and all other pictures in their own resolution, so that they suit every screen and zoom.
inline constexpr uint32_t kExactPictures = 1 << 16;

}  // namespace vr
