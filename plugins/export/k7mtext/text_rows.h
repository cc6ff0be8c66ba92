// A page's texts as rows of cells, which lie on the page as they do in a text file.
#pragma once
#include <deque>
#include <map>

#include "output/export/layout_api.h"
#include "plugins/export/common/pages/typed_runs.h"

namespace vr {

struct TextCell {
  Rect object;  // where the object stands on the page, in twips as all of this
  int32_t baseline = 0;
  int64_t left = 0, right = 0;  // of the text itself
  Anchor anchor = Anchor::Left;
  std::string text;     // Empty: the object shows nothing in this row.
  ptrdiff_t strip = 0;  // of the page, from above
};

struct TextRow {
  int32_t baseline;
  std::vector<TextCell> cells;  // from left to right
};

struct ShownSections {
  bool pageHeader = true, pageFooter = true;
};

// Where the objects of each section stand in it, by the report's design and as pages have shown them: a page
// has no trace of a value that is null.
class KnownObjects {
 public:
  explicit KnownObjects(const ExportReportInfo& report) { add(report, ""); }
  // `subreport` is the name of the object that shows it, and empty in the report itself. Null for a section
  // that cannot be told from others.
  std::vector<Rect>* PlacesIn(const PageSection&, const std::string& subreport);

 private:
  void add(const ExportReportInfo&, const std::string& subreport);

  // On pages, the sections of subreports have no names. Each is known by any of its objects.
  std::map<std::string, std::vector<Rect>*> byName_, byObject_;
  std::deque<std::vector<Rect>> sections_;
};

// Each text is a cell. With known objects, which it adds to, a row also has an empty cell for each object
// that stands beside its texts, so that the values of one object come in one column.
std::vector<TextRow> textRowsOf(const PageContent&, const FontTable&, ShownSections, KnownObjects*);

}  // namespace vr
