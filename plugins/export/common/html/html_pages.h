// Pages as parts of an HTML document. Each object is an element at its place, and texts are texts.
//
//   HtmlPages pages;
//   std::string body;
//   for (...) pages.Write(page, body);
//   document = pages.GetHead(title) + body + kHtmlEnd;
#pragma once
#include <functional>
#include <map>
#include <vector>

#include "plugins/export/common/pages/font_table.h"
#include "plugins/export/common/pages/picture_file.h"

namespace vr {

struct HtmlHooks {
  // Where a click on the object leads, as it stands in the document. Without it: the object's own link, if it
  // is safe.
  std::function<std::string(const PageSection&, const PageObject&)> linkOf;
  std::string linkTarget;  // the window or frame that shows what links lead to
  // Keeps a picture, a PNG or JPEG file, and answers its address. Without it, pictures lie within the
  // document.
  std::function<std::string(const std::string& file)> addressOf;
};

inline constexpr std::string_view kHtmlEnd = "</body>\n</html>\n";

class HtmlPages {
 public:
  explicit HtmlPages(HtmlHooks hooks = {}) : hooks_(std::move(hooks)) {}

  // Appends <div class="page" id="page3">.
  void Write(const PageContent&, std::string& to);
  // The beginning of a document, up to <body>. It has the styles of all pages written so far.
  std::string GetHead(std::string_view title) const;

 private:
  void writeSheet(const PageSheet&);
  void writeShapes(const std::vector<DrawnShape>&);
  void writeBorder(int32_t border, const Rect&, bool openTop, bool openBottom);
  bool leavesBox(const PageObject&, const Rect& box) const;
  void writeObject(const PageSection&, const PageObject&);
  void writeLines(const PageObject&, const Rect& box);
  std::string imageOf(const PageObject&);
  void beginElement(std::string_view tag, std::string_view cssClass, const Rect&);
  size_t styleOf(std::string css);

  const HtmlHooks hooks_;
  FontTable fonts_;
  PictureFiles pictures_;
  std::unordered_map<size_t, int> timesShown_;  // of pictures, by their hashes
  std::map<std::string, size_t> styles_;        // of borders, with their numbers
  std::vector<Size> papers_;                    // of the first page, and the others' that differ

  // ---- Of the page that is written
  const PageContent* page_ = nullptr;
  std::string* to_ = nullptr;
  Point origin_;  // of the element around the next one
};

// The way to other pages. An empty link leads nowhere, and its text stands alone.
struct HtmlPageLinks {
  std::string first, previous, next, last;
  std::string refresh;  // Only this one is left out when it is empty.
};
// The count of pages is 0 while it is not known.
std::string htmlNavigator(const HtmlPageLinks&, uint32_t page, uint32_t pages);

}  // namespace vr
