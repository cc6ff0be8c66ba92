// One page, with links to the other pages and to the views of groups and subreports.
#include "model/enums.h"
#include "plugins/export/common/html/html_pages.h"
#include "plugins/export/common/html/html_text.h"
#include "plugins/export/common/safe_link.h"
#include "plugins/translation/hovmir32/documents.h"
#include "plugins/translation/hovmir32/viewer_links.h"

namespace vr {
namespace {

// An object's own link comes first. Then the headers and footers of a group lead to the view of that group.
std::string linkOf(const PageContent& page, const PageSection& section, const PageObject& object,
                   const TranslationRequest& request, const ViewerLinks& links) {
  // If the request wants no links to views, the object's own is the only one left, and it may be
  // empty.
  if (const std::string_view own = safeLink(object.link); !own.empty() || !request.links)
    return std::string(own);
  if (object.kind == PageObject::Kind::LinkToSubreport)
    return links.ToSubreport(object.name, page.number, object.rect.topLeft());
  // The cast turns a negative index into a huge one, so this test also stops a section that has no
  // group.
  if (size_t(section.group) >= page.groups.size()) return "";
  const std::string group = pathText(page.groups[size_t(section.group)].path);
  // A page that already shows the view of this group would only link to itself.
  return group == request.group ? "" : links.ToGroup(group);
}

// A way without a link stays empty. On page 3, with the last page known to be 7, the ways lead to
// pages 1, 2, 4 and 7; while the last is unknown, the way to it is missing but the next page can
// still be reached.
std::string navigatorOf(const PageContent& page, const TranslationRequest& request,
                        const ViewerLinks& links) {
  // How many pages there are; 0 while nobody knows.
  const uint32_t pages = page.isLast ? page.number : page.lastIsKnown ? page.pagesSoFar : 0;
  HtmlPageLinks ways;
  if (request.links && page.number > 1) {
    ways.first = links.ToPage(1);
    ways.previous = links.ToPage(page.number - 1);
  }
  if (request.links && !page.isLast) {
    ways.next = links.ToPage(page.number + 1);
    if (pages) ways.last = links.ToPage(pages);
  }
  if (request.links && request.toolbar) ways.refresh = links.ToRefreshedPage(page.number);
  return htmlNavigator(ways, page.number, pages);
}

}  // namespace

std::string pageDocument(const PageContent& page, const TranslationRequest& request) {
  const ViewerLinks links(request.baseUrl, request.group);
  // The function keeps references to the page, the request and the links, so these have to outlive
  // the HtmlPages object.
  HtmlPages pages(
      {.linkOf = [&](const PageSection& section,
                     const PageObject& object) { return linkOf(page, section, object, request, links); },
       .linkTarget = request.linkTarget});
  std::string body;
  pages.Write(page, body);

  // One style puts the navigator both above and below the page, two others in just one place. With
  // any other style it isn't even built.
  const uint16_t style = request.pageStyle;
  const bool atTop = style == vrToolbarPageStyle || style == vrToolbarAtTopPageStyle;
  const bool atBottom = style == vrToolbarPageStyle || style == vrToolbarAtBottomPageStyle;
  const std::string navigator = atTop || atBottom ? navigatorOf(page, request, links) : "";
  std::string document = pages.GetHead("");
  if (atTop) document += navigator;
  document += body;
  if (atBottom) document += navigator;
  return document.append(kHtmlEnd);
}

}  // namespace vr
