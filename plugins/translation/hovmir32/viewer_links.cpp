/*
 * Builds the addresses that lead from a viewer's page to its other views, by adding a query to the
 * base address.
 */
#include "plugins/translation/hovmir32/viewer_links.h"

#include "platform/base/percent.h"

namespace vr {

std::string ViewerLinks::ToSubreport(std::string name, uint32_t page, Point place) const {
  const std::string view = subreportText(std::move(name), group_, page, place);
  return link("subreport=" + percentEncoded(view));
}

std::string ViewerLinks::link(std::string_view query) const {
  // Without its fragment, "a?x=1#top" takes "page=3" as "a?x=1&page=3".
  const std::string_view document = std::string_view(base_).substr(0, base_.find('#'));
  std::string whole(document);
  whole += document.find('?') == std::string_view::npos ? '?' : '&';
  return whole.append(query);
}

}  // namespace vr
