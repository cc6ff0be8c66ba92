/*
 * Writes a tree of groups as nested HTML lists that fold, with the branch of the requested path
 * unfolded and its group in bold. One loop walks the tree in depth and keeps the lists it stands
 * in on a stack. A group's opening tags are written when the loop meets it, and those left open
 * are closed when its children are used up, so pushes and pops must match what the HTML leaves
 * open.
 */
#include "plugins/export/common/html/html_text.h"
#include "plugins/translation/hovmir32/documents.h"
#include "plugins/translation/hovmir32/viewer_links.h"

namespace vr {
namespace {

constexpr std::string_view kHead =
    "<!DOCTYPE html>\n<html>\n<head>\n<meta charset=\"utf-8\">\n<title>Groups</title>\n<style>\n"
    "body{font:10pt sans-serif}\n"
    "ul{list-style:none;margin:0;padding-left:12pt}\n"
    ".current{font-weight:bold}\n"
    "</style>\n</head>\n<body>\n";

// A hierarchy may be as deep as its data say, so the groups around the current one stand in a list of their
// own.
class TreeWriter {
 public:
  TreeWriter(const GroupTree& tree, const TranslationRequest& request)
      : tree_(tree), request_(request), links_(request.baseUrl, "") {}

  std::string write() {
    html_ = kHead;
    if (!tree_.roots.empty()) {
      html_ += "<ul>\n";
      open_ = {{&tree_.roots, 0}};
    }
    while (!open_.empty()) {
      // These are references into the stack: the push below may move its entries, so neither may
      // be used after it.
      auto& [siblings, next] = open_.back();
      if (next == siblings->size()) {
        open_.pop_back();
        // The list of the roots stands in the body and closes alone. Any other list also closes
        // the details and the item that begin() left open around it.
        html_ += open_.empty() ? "</ul>\n" : "</ul>\n</details></li>\n";
        continue;
      }
      const TreeGroup& group = tree_.groups[(*siblings)[next++]];
      begin(group);
      if (!group.children.empty()) open_.push_back({&group.children, 0});
    }
    return html_ += "</body>\n</html>\n";
  }

 private:
  struct Siblings {
    const std::vector<size_t>* groups;
    size_t next;
  };

  // Leaves the element open if groups follow within it. Path "2-1" lies in the branch of "2".
  void begin(const TreeGroup& group) {
    const std::string path = pathText(group.path);
    const std::string& open = request_.openPath;
    // The hyphen keeps similar numbers apart: for "21-3" the group "21" is open, but "2" is not.
    const bool isOpen = open == path || open.starts_with(path + '-');
    html_ += "<li>";
    if (!group.children.empty()) html_ += isOpen ? "<details open><summary>" : "<details><summary>";
    writeName(group, path);
    if (group.hasMore && request_.links)
      html_ += ' ' + anchor(links_.ToTreeOpenAt(path), request_.linkTarget, "") + "…</a>";
    html_ += group.children.empty() ? "</li>\n" : "</summary>\n<ul>\n";
  }

  void writeName(const TreeGroup& group, const std::string& path) {
    const std::string name = group.name.empty() ? "–" : htmlText(group.name);  // A link needs a text.
    const std::string_view current = path == request_.openPath ? " class=\"current\"" : "";
    if (request_.links)
      html_ += anchor(links_.ToPageOf(path), request_.pageFrame, current) + name + "</a>";
    else
      html_.append("<span").append(current).append(">").append(name).append("</span>");
  }

  // Leaves the element open, so the caller adds the text and the end tag. The attributes go in as
  // they are and must begin with a blank, while link and target are escaped here.
  static std::string anchor(const std::string& link, const std::string& target, std::string_view attributes) {
    std::string html = "<a href=\"" + htmlText(link) + '"';
    if (!target.empty()) html += " target=\"" + htmlText(target) + '"';
    return html.append(attributes) + '>';
  }

  const GroupTree& tree_;
  const TranslationRequest& request_;
  const ViewerLinks links_;
  // The lists around the current group, the innermost last. They point into the tree, which must
  // not change during the walk.
  std::vector<Siblings> open_;
  std::string html_;
};

}  // namespace

std::string treeDocument(const GroupTree& tree, const TranslationRequest& request) {
  return TreeWriter(tree, request).write();
}

}  // namespace vr
