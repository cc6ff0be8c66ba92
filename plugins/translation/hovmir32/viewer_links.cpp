#include "plugins/translation/hovmir32/viewer_links.h"

#include "platform/base/percent.h"

namespace vr {

std::string ViewerLinks::ToSubreport(std::string name, uint32_t page, Point place) const {
  std::erase(name, ':');  // The place finds the subreport; its name is for people.
  std::string view = ':' + name + ':';
  if (!group_.empty()) view += group_ + ':';
  view += std::to_string(page) + ':' + std::to_string(place.x) + '-' + std::to_string(place.y);
  return link("subreport=" + percentEncoded(view));
}

std::string ViewerLinks::link(std::string_view query) const {
  const std::string_view document = std::string_view(base_).substr(0, base_.find('#'));
  std::string whole(document);
  whole += document.find('?') == std::string_view::npos ? '?' : '&';
  return whole.append(query);
}

}  // namespace vr
