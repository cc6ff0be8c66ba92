// The links of a viewer's documents. They add to the base address what they lead to; a group is its path,
// "2-1":
//
//   page=3             that page of the same view
//   group=2-1          the view of that group
//   subreport=:NAME:2-1:3:1440-720     the view of the subreport at that place of page 3; without the path,
//                                      if the page shows the whole report
//   find=2-1           the page of the same view on which that group begins
//   open=2-1           the tree with that group open
//   refresh=1          with new data
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "output/content/view_names_api.h"

namespace vr {

class ViewerLinks {
 public:
  // The group is the one whose view the document shows; empty for the whole report.
  ViewerLinks(std::string baseUrl, std::string group) : base_(std::move(baseUrl)), group_(std::move(group)) {}

  std::string ToPage(uint32_t page) const { return inView("page=" + std::to_string(page)); }
  std::string ToRefreshedPage(uint32_t page) const { return ToPage(page) + "&refresh=1"; }
  std::string ToPageOf(const std::string& group) const { return inView("find=" + group); }
  std::string ToTreeOpenAt(const std::string& group) const { return inView("open=" + group); }
  std::string ToGroup(const std::string& group) const { return link("group=" + group); }
  std::string ToSubreport(std::string name, uint32_t page, Point place) const;

 private:
  std::string link(std::string_view query) const;
  std::string inView(const std::string& query) const {
    return link(group_.empty() ? query : "group=" + group_ + '&' + query);
  }

  const std::string base_, group_;
};

}  // namespace vr
