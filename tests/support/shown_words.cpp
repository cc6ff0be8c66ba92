/*
 * Joins the words of successive pages into one text, stopping after the last page or after `most`
 * pages, whichever comes first.
 */
#include "support/shown_words.h"

#include "output/print/viewed.h"

namespace vr {

std::string wordsOnPages(client::PageSource& source, const client::ReportViewName& view, size_t most) {
  std::string words;
  for (size_t number = 1; number <= most; ++number) {
    const PageContent page = source.GetPage(view, int32_t(number));
    words += wordsOn(page.sections) + " / ";
    if (page.isLast) break;
  }
  return words;
}

}  // namespace vr
