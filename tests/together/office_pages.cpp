/*
 * Checks laid out pages by the rectangles and words of their sections, and works out the page
 * numbers they should bear. The checks know sections by the marks that the report prints: "#"
 * begins a bill, "<1" an outermost group, "again" a repeated header and "all>" the report's end.
 */
#include "office_pages.h"

#include <algorithm>

#include "output/print/viewed.h"

namespace vr {

std::string faultOfLayout(const PageContent& page) {
  for (const PageSection& section : page.sections) {
    const Rect& one = section.rect;
    if (one.top < 0 || one.bottom > page.printable.cy || one.left < 0)
      return wordsOn({section}) + " lies beyond the page";
    for (const PageSection& before : page.sections) {
      // Stops at the section itself, so each pair is compared once. Edges that merely touch are no
      // overlap.
      if (&before == &section) break;
      const Rect& other = before.rect;
      if (std::max(one.left, other.left) < std::min(one.right, other.right) &&
          std::max(one.top, other.top) < std::min(one.bottom, other.bottom))
        return wordsOn({section}) + " lies upon " + wordsOn({before});
    }
  }
  return "";
}

std::string PageRules::faultOfFilling(const std::vector<PageContent>& pages) const {
  for (size_t i = 0; i + 1 < pages.size(); ++i) {
    // Finds the section that could have moved up to this page. Page headers and repeated group
    // headers don't count, as they are there because a new page began.
    const auto next = std::ranges::find_if(pages[i + 1].sections, [](const PageSection& section) {
      return section.kind != PageSection::PageHeader && !wordsOn({section}).starts_with("again");
    });
    const PageSection *last = nullptr, *footer = nullptr;
    for (const PageSection& section : pages[i].sections)
      if (section.kind == PageSection::PageFooter)
        footer = &section;
      else if (!last || section.rect.bottom >= last->rect.bottom)
        last = &section;
    if (!last || !footer || next == pages[i + 1].sections.end()) return "empty page " + std::to_string(i + 1);
    // With other reasons for a page to end, room at its foot proves nothing; a page without
    // content is still a fault.
    if (breaks) continue;
    // The rest of a label may be white.
    if (last->rect.bottom + std::max(next->rect.height() + gap, 2 * pitch) <= footer->rect.top)
      return "room on page " + std::to_string(i + 1) + " below " + wordsOn({*last});
  }
  if (!pitch) return "";
  for (const PageContent& page : pages) {
    const PageSection* before = nullptr;
    for (const PageSection& section : page.sections) {
      if (section.kind != PageSection::Details) before = nullptr;
      if (section.kind != PageSection::Details || !wordsOn({section}).starts_with("#")) continue;
      // Distances are taken within one column, so labels with another left edge are passed over. A
      // section other than details starts the series again.
      if (before && before->rect.left == section.rect.left && section.rect.top - before->rect.top != pitch)
        return "label " + wordsOn({section}) + " is at a distance of " +
               std::to_string(section.rect.top - before->rect.top);
      before = &section;
    }
  }
  return "";
}

// Splits the pages into runs and numbers each run by itself. If the third page begins a new group,
// the counts are 2 and 1, which gives "Page 1 of 2; Page 2 of 2; Page 1 of 1; ".
std::string PageRules::numbersOf(const std::vector<PageContent>& pages) const {
  std::vector<size_t> counts;
  for (size_t i = 0; i < pages.size(); ++i) {
    const auto first = std::ranges::find_if(
        pages[i].sections, [](const PageSection& each) { return each.kind != PageSection::PageHeader; });
    const std::string words = wordsOn({*first});
    // A repeated header reads "again<1", so a page that merely continues a group does not begin a
    // run.
    const bool begins = words.starts_with("<1") || words.starts_with("all>");
    if (!i || (countsAnew && begins)) counts.push_back(0);
    ++counts.back();
  }
  std::string all;
  for (const size_t count : counts)
    for (size_t i = 1; i <= count; ++i)
      all += "Page " + std::to_string(i) + " of " + std::to_string(count) + "; ";
  return all;
}

}  // namespace vr
