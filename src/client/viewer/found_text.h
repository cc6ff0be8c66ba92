// Finds a text on a page that is shown.
#pragma once
#include <string>
#include <vector>

#include "output/content/page_reader_api.h"

namespace vr::client {

// Where one match stands: a place for each piece of text that shows some of it, in twips from the corner of
// the printable area (page_reader_api.h).
using TextPlace = std::vector<Rect>;

// All matches, whatever their case, from the top of the page to its end. A text may go over several lines.
std::vector<TextPlace> FindOnPage(const PageContent&, const std::string& text);

}  // namespace vr::client
