// The types of labels that the report expert offers, and the file that lists them. It lies beside the
// library.
//
//   "4 x 2 in" "Letter, 10 labels"  36 11.25 36 11.25  288 144  13.5 0
//
// Behind the label's two names stand the page's margins (top, left, bottom, right), the label's width and
// height, and the horizontal and the vertical gap between labels, in points. Lines that begin with anything
// but a quote are comments.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "framework/print/page_margins.h"
#include "report/bands/section_layout.h"

namespace vr {

struct MailingLabelType {
  PageMargins margins;
  SectionLayoutRecord label;
};

// "4 x 2 in (Letter, 10 labels)"
std::string GetLabelDisplayName(const SectionLayoutRecord&);

// The types before the first line that is damaged. Lines that are too long are left out.
std::vector<MailingLabelType> ReadMailingLabelTypes(std::string_view file);
std::vector<MailingLabelType> LoadMailingLabelTypes();  // of the file. None: it cannot be read.

}  // namespace vr
