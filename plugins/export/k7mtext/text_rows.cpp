#include "plugins/export/k7mtext/text_rows.h"

#include <algorithm>

namespace vr {
namespace {

bool isAbove(const Rect& one, const Rect& other) {
  return one.left < other.right && other.left < one.right && one.bottom <= other.top;
}

class RowCollector {
 public:
  RowCollector(const FontTable& fonts, ShownSections shown, const KnownObjects* known)
      : fonts_(fonts), shown_(shown), known_(known) {}

  void collect(const PageContent& page) {
    const std::vector<int32_t> strips = topsOfStrips(page.sections);
    for (const PageSection& section : page.sections) {
      strip_ = std::ranges::upper_bound(strips, section.rect.top) - strips.begin();
      collect(section);
    }
  }

  std::vector<TextRow> takeRows() {
    std::ranges::stable_sort(cells_, {},
                             [](const TextCell& cell) { return std::pair(cell.strip, cell.baseline); });
    std::vector<TextRow> rows;
    for (TextCell& cell : cells_) {
      if (rows.empty() || cell.strip != rows.back().cells[0].strip ||
          cell.baseline > rows.back().baseline + kSameRow)
        rows.push_back({cell.baseline, {}});
      rows.back().cells.push_back(std::move(cell));
    }
    for (TextRow& row : rows) {
      if (known_) addEmptyCells(row);
      // What is too long for its place may begin before it, even before its neighbour.
      std::ranges::stable_sort(
          row.cells, {}, [](const TextCell& cell) { return std::max<int64_t>(cell.left, cell.object.left); });
    }
    return rows;
  }

 private:
  static constexpr int32_t kSameRow = 80;  // twips between the baselines of a row

  // Sections that stand beside each other, as in columns, make one strip of the page, and may share rows.
  // One below another shares none, even if letters are higher than their section.
  static std::vector<int32_t> topsOfStrips(const std::vector<PageSection>& sections) {
    std::vector<Rect> places;
    for (const PageSection& section : sections) places.push_back(section.rect);
    std::ranges::stable_sort(places, {}, &Rect::top);
    std::vector<int32_t> tops;
    int32_t end = INT32_MIN;
    for (const Rect& place : places) {
      if (place.top >= end) tops.push_back(place.top);
      end = std::max(end, place.bottom);
    }
    return tops;
  }

  void collect(const PageSection& section, const std::string& subreport = {}) {
    if (section.kind == PageSection::PageHeader && !shown_.pageHeader) return;
    if (section.kind == PageSection::PageFooter && !shown_.pageFooter) return;
    for (const PageObject& object : section.objects)
      if (object.shown) collect(object, subreport);
    if (known_) place(section, known_->Find(section, subreport));
  }

  // Notes where the objects of a section stand on the page, also those that show nothing there.
  void place(const PageSection& section, const KnownObjects::Section& known) {
    struct Shown {
      Rect design, place;
    };
    std::vector<Shown> shown;
    std::vector<bool> isShown(known.objects.size());
    int32_t indent = INT32_MAX;  // of the group, which moves its objects; a tight frame may begin later
    for (const PageObject& object : section.objects)
      if (const auto found = known.byName.find(object.name); found != known.byName.end()) {
        const KnownObjects::Object& designed = known.objects[found->second];
        isShown[found->second] = true;
        shown.push_back({designed.place, object.rect});
        indent = std::min(indent, object.rect.left - designed.place.left);
        notePlace(designed, object.rect, section);
      } else if (!object.lines.empty()) {
        addPlace(columnOf(object, section), section);
      }

    if (shown.empty()) return;

    // By how much what has grown above a place has moved it.
    const auto growthAbove = [&](const Rect& place) {
      int32_t growth = 0;
      for (const Shown& one : shown)
        if (isAbove(one.design, place))
          growth = std::max(growth, one.place.bottom - section.rect.top - one.design.bottom);
      return growth;
    };
    for (size_t i = 0; i < known.objects.size(); ++i) {
      const Rect& design = known.objects[i].place;
      if (isShown[i] || !known.objects[i].mayShowText) continue;
      const Shown& beside = *std::ranges::min_element(
          shown, {}, [&](const Shown& one) { return std::abs(one.design.top - design.top); });
      const int32_t down =
          beside.place.top - beside.design.top + growthAbove(design) - growthAbove(beside.design);
      notePlace(known.objects[i], design.moved({indent, down}), section);
    }
  }

  void notePlace(const KnownObjects::Object& object, Rect place, const PageSection& section) {
    place.bottom = std::max(place.bottom, place.top + object.room);
    if (object.mayShowText) addPlace(place, section);
  }

  static bool isGrid(const PageObject& object) {
    return object.kind == PageObject::Kind::Graphic && object.name.empty();
  }

  // A cell of a cross-tab stands for its column there, from the top of the grid to its end.
  static Rect columnOf(const PageObject& cell, const PageSection& section) {
    Rect column = cell.rect;
    for (const PageObject& grid : section.objects)
      if (isGrid(grid) && grid.rect.left <= cell.rect.left && grid.rect.top <= cell.rect.top &&
          grid.rect.right >= cell.rect.right && grid.rect.bottom >= cell.rect.bottom) {
        column.top = grid.rect.top;
        column.bottom = grid.rect.bottom;
      }
    return column;
  }

  // What stands to the left of a grid keeps its column in all rows of that, or these would not agree.
  void addPlace(Rect place, const PageSection& section) {
    const Rect own = place;
    for (const PageObject& grid : section.objects)
      if (isGrid(grid) && own.left < grid.rect.left && own.top < grid.rect.bottom &&
          grid.rect.top < own.bottom) {
        place.top = std::min(place.top, grid.rect.top);
        place.bottom = std::max(place.bottom, grid.rect.bottom);
      }
    places_.push_back(place);
  }

  void collect(const PageObject& object, const std::string& path) {
    if (object.rotation)
      collectTurned(object);
    else
      for (const PageLine& line : object.lines) collect(object, line);
    for (const PageSheet& subreport : object.subreport)
      for (const PageSection& section : subreport.sections)
        collect(section, KnownObjects::PathOf(path, object.name));
  }

  void collect(const PageObject& object, const PageLine& line) {
    const std::vector<TypedRun> runs = runsOf(line, fonts_, LongNumbers::Whole);
    if (runs.empty()) return;
    const bool hasTabs = std::ranges::any_of(line.texts, &PageText::tabs);
    if (hasTabs && !known_) return collectBetweenTabs(object, line);
    add({object.rect, line.baseline, runs.front().x, runs.back().end(), anchorOf(runs, object.textBox),
         typed(line)});
  }

  // What stands between two tabs keeps its place, as a column of amounts may be empty in some rows. Numbers
  // end below each other, as they mostly do behind a right or decimal tab.
  void collectBetweenTabs(const PageObject& object, const PageLine& line) {
    for (auto from = line.texts.begin(); from != line.texts.end();) {
      const auto to =
          std::find_if(from, line.texts.end(), [&](const PageText& text) { return text.tabs != from->tabs; });
      const PageLine part{line.baseline, {from, to}};
      from = to;
      const std::vector<TypedRun> runs = runsOf(part, fonts_, LongNumbers::Whole);
      if (runs.empty()) continue;
      const std::string text = typed(part);
      add({object.rect, line.baseline, runs.front().x, runs.back().end(),
           part.texts[0].tabs && isNumber(text) ? Anchor::Right : Anchor::Left, text});
    }
  }

  static bool isNumber(std::string_view text) {
    return text.find_first_of("0123456789") != text.npos &&
           text.find_first_not_of("0123456789.,'+-()%$ ") == text.npos;
  }

  // A text that is turned on the page, as the heading of a narrow column, lies in the row of its lower end.
  void collectTurned(const PageObject& object) {
    const Rect& box = object.textBox;
    TextCell cell{object.rect, box.bottom, box.left, box.right, Anchor::Left, ""};
    for (const PageLine& line : object.lines) {
      if (!cell.text.empty() && !cell.text.ends_with(' ')) cell.text += ' ';
      cell.text += withoutTabs(typed(line));
    }
    add(std::move(cell));
  }

  // The text of a line in the order in which it is read.
  std::string typed(const PageLine& line) const {
    std::vector<const PageText*> texts;
    for (const PageText& text : line.texts) texts.push_back(&text);
    std::ranges::stable_sort(texts, {}, &PageText::place);
    std::string all;
    const PageText* before = nullptr;
    for (const PageText* text : texts) {
      const std::string& shown = text->number.empty() ? text->text : text->number;
      if (shown.empty()) continue;
      const uint32_t tabsBefore = before ? before->tabs : known_ ? 0 : text->tabs;
      if (text->tabs > tabsBefore)
        all.append(text->tabs - tabsBefore, '\t');
      else if (before && !all.ends_with(' ') && !shown.starts_with(' ') &&
               gapBetween(line, *before, *text) > fonts_[text->font].blank / 2)
        all += ' ';
      for (const char c : shown) all += uint8_t(c) < ' ' ? ' ' : c;
      before = text;
    }
    return all;
  }

  // The gap between two texts, without the texts that stand between them.
  static int64_t gapBetween(const PageLine& line, const PageText& a, const PageText& b) {
    const auto& [left, right] = std::minmax(a, b, [](auto& one, auto& other) { return one.x < other.x; });
    int64_t gap = right.left() - left.end();
    if (gap <= 0) return gap;
    for (const PageText& text : line.texts)
      if (text.left() >= left.end() && text.end() <= right.left()) gap -= text.end() - text.left();
    return gap;
  }

  void add(TextCell cell) {
    cell.strip = strip_;
    if (cell.text.find_first_not_of(' ') != std::string::npos) cells_.push_back(std::move(cell));
  }

  void addEmptyCells(TextRow& row) const {
    const std::vector<TextCell> texts = row.cells;
    int32_t top = INT32_MAX, bottom = INT32_MIN;
    for (const TextCell& cell : texts) {
      top = std::min(top, cell.object.top);
      bottom = std::max(bottom, cell.object.bottom);
    }
    for (const Rect& object : places_) {
      if (object.top >= bottom || object.bottom <= top) continue;  // as most of a page
      const bool isBeside = std::ranges::any_of(texts, [&](const TextCell& cell) {
        return cell.object.top < object.bottom && object.top < cell.object.bottom;
      });
      if (isBeside && std::ranges::none_of(
                          row.cells, [&](const TextCell& cell) { return cell.object.left == object.left; }))
        row.cells.push_back({object, row.baseline, object.left, object.left, Anchor::Left, ""});
    }
  }

  const FontTable& fonts_;
  const ShownSections shown_;
  const KnownObjects* const known_;
  ptrdiff_t strip_ = 0;  // of the current section
  std::vector<TextCell> cells_;
  std::vector<Rect> places_;  // of the objects that show a text, or might
};

bool mayShowText(const ExportReportObjectInfo& object) {
  return (object.kind == ExportObjectKind::Field || object.kind == ExportObjectKind::Text) &&
         (object.format->shown.value || object.format->shown.formula || object.format->changedByClient);
}

}  // namespace

std::string withoutTabs(std::string_view text) {
  std::string all;
  for (const char c : text)
    if (c != '\t')
      all += c;
    else if (!all.empty() && !all.ends_with(' '))
      all += ' ';
  return all;
}

void KnownObjects::add(const ExportReportInfo& report, const std::string& subreport) {
  for (const ExportAreaInfo* area : report.areas)
    for (const ExportSectionInfo* section : area->sections) {
      Section& known = sections_.emplace_back();
      for (const ExportReportObjectInfo* object : section->objects) {
        const std::string path = PathOf(subreport, object->name);
        if (*object->name) byObject_[path] = &known;
        if (object->kind == ExportObjectKind::Subreport && object->details)
          add(*static_cast<const ExportSubreportObject*>(object->details)->report, path);
        const Rect place{object->left, object->top, object->left + object->width,
                         object->top + object->height};
        const bool grows = object->format->canGrow.value || object->format->canGrow.formula;
        if (*object->name) known.byName[object->name] = known.objects.size();
        known.objects.push_back(
            {place, mayShowText(*object),
             grows ? std::max(section->height - place.top, object->height) : object->height});
      }
      for (Object& object : known.objects)
        for (const Object& other : known.objects)
          if (isAbove(object.place, other.place))
            object.room = std::min(object.room, other.place.top - object.place.top);
    }
}

const KnownObjects::Section& KnownObjects::Find(const PageSection& section,
                                                const std::string& subreport) const {
  for (const PageObject& object : section.objects)
    if (const auto known = byObject_.find(PathOf(subreport, object.name)); known != byObject_.end())
      return *known->second;
  static const Section kNone;
  return kNone;
}

std::vector<TextRow> textRowsOf(const PageContent& page, const FontTable& fonts, ShownSections shown,
                                const KnownObjects* known) {
  RowCollector collector(fonts, shown, known);
  collector.collect(page);
  return collector.takeRows();
}

}  // namespace vr
