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

// Where the objects of each section stand in it by the report's design: a page has no trace of a value that
// is null.
class KnownObjects {
 public:
  struct Object {
    Rect place;
    bool mayShowText;
    int32_t room;  // the height that it can grow to before it moves others
  };
  struct Section {
    std::vector<Object> objects;
    std::map<std::string, size_t> byName;
  };

  explicit KnownObjects(const ExportReportInfo& report) { add(report, ""); }
  // `subreport` is the path of the object that shows it, and empty in the report itself. A section that
  // shows none of its objects has none.
  const Section& Find(const PageSection&, const std::string& subreport) const;
  static std::string PathOf(const std::string& subreport, const std::string& object) {
    return subreport + '/' + object;
  }

 private:
  void add(const ExportReportInfo&, const std::string& subreport);

  // On pages, the sections of subreports have no names. Each is known by any of its objects.
  std::map<std::string, const Section*> byObject_;
  std::deque<Section> sections_;
};

// Each text is a cell. With known objects, a row also has an empty cell for each object that stands beside
// its texts, so that the values of one object come in one column.
std::vector<TextRow> textRowsOf(const PageContent&, const FontTable&, ShownSections, const KnownObjects*);

// With one blank for the tabs between two words, and none for those before the first.
std::string withoutTabs(std::string_view text);

}  // namespace vr
