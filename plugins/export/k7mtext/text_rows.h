// A page's texts as rows of cells, which lie on the page as they do in a text file.
#pragma once
#include "plugins/export/common/pages/typed_runs.h"

namespace vr {

struct TextCell {
  Rect object;
  int32_t baseline = 0;
  int64_t left = 0, right = 0;
  Anchor anchor = Anchor::Left;
  std::string text;  // Empty: the object shows nothing in this row.
};

struct TextRow {
  int32_t baseline;
  std::vector<TextCell> cells;  // from left to right
};

struct ShownSections {
  bool pageHeader = true, pageFooter = true;
};

// Each text is a cell. With `allObjects`, a row also has an empty cell for each object that stands beside its
// texts, so that values of one object come in one column.
std::vector<TextRow> textRowsOf(const PageContent&, const FontTable&, ShownSections, bool allObjects);

}  // namespace vr
