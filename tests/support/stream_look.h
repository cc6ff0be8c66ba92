// Compares formatted pages with what viewers draw from their streams.
//
//   CHECK(differenceOfStreams(book) == "");
#pragma once
#include <cstdint>
#include <string>

#include "output/formatting/formatted_page.h"

namespace vr {

std::string streamOf(PFFormattedPage&, uint32_t valueFormats = 0);

// The first letter or shape that has no counterpart within two twips of its place; empty if all have.
// Pictures are not compared.
std::string differenceOfStream(PFFormattedPage&, uint32_t valueFormats = 0);

// The same for all pages of a Book or of Customers.
template <class Report>
std::string differenceOfStreams(Report& report, uint32_t valueFormats = 0) {
  for (uint32_t number = 1;; ++number) {
    const Ref<PFFormattedPage> page = report.page(number);
    const std::string difference = differenceOfStream(*page, valueFormats);
    if (!difference.empty()) return "page " + std::to_string(number) + ", " + difference;
    if (page->lastPage) return "";
  }
}

}  // namespace vr
