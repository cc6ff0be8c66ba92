// Somebody who looks at a report beside the program that has made it: turns its pages, opens its groups and
// subreports, and exports what is open.
#pragma once
#include <functional>

#include "chance.h"
#include "client/PageGenerator.h"
#include "client/Report.h"
#include "client/viewer/page_source.h"

namespace vr {

std::string lookOf(const PageContent&);  // all that one sees: the places, fonts and colours too

// What an export writes, without the moment at which it did.
std::string exported(const client::Report&, VRExportFormatType, Chance options);
VRExportFormatType anyFormat(Chance&);

class Onlooker {
 public:
  static constexpr const char* kParameter = "Most";
  // With a value of their own for that parameter, if it is not 0.
  Onlooker(const client::Report&, uint32_t answer);
  Onlooker(const client::Report&, const Onlooker& other);  // who has opened the same page, and no answer

  struct Look {
    std::string name;
    std::function<std::string(Onlooker&)> take;  // by this one, or before the same report by another one
  };
  Look next(Chance&) const;
  std::string open(const client::ReportViewName&, int32_t page);

  const uint32_t answer;

 private:
  client::PageGenerator pages();
  std::string html(int32_t page);
  std::string exportOpened(VRExportFormatType);

  const client::Report report_;
  client::PageSource source_;
  client::ReportViewName view_;
  int32_t number_ = 1;
  PageContent page_;
};

}  // namespace vr
