// The lines and boxes of a finished page. One walk down its sections opens each where it begins, or where the
// page or a column takes it up, and closes it where it ends, or where the page or the column does.
#include "output/formatting/page_lines.h"

#include "output/formatting/formatted_page.h"
#include "report/bands/areas.h"
#include "report/definition/formatted_report.h"
#include "report/definition/report_definition.h"
#include "report/objects/drawing_object.h"
#include "report/objects/object_format.h"

namespace vr {

PFFormattedDrawingObject::PFFormattedDrawingObject(RDDrawingObject& object, const Rect& rect)
    : object_(object), rect_(rect) {
  if ((*object.GetObjectFormat())->shown) border_ = object.GetAdornment()->values();
}

void PFFormattedDrawingObject::Draw(QMDrawContext& context, Point offset) const {
  if (border_) border_->Draw(rect_.moved(offset), context, edges_);
}

PFFormattedLineObject::PFFormattedLineObject(RDLineObject& line, const Rect& rect)
    : PFFormattedDrawingObject(line, rect) {}

PFFormattedBoxObject::PFFormattedBoxObject(RDBoxObject& box, const Rect& rect)
    : PFFormattedDrawingObject(box, rect), closesAtPageBreak_(box.closeAtPageBreak) {}

namespace {

// One line or box of the report, on its way down the page.
struct Span {
  RDDrawingObject* object;
  // The object's sections, by their places in print order. The page may lack them, as it does the details
  // below groups that a server has formed.
  int32_t first, last;
  bool lostItsEnd;  // The end section was removed, so it ends within its own.
  // It begins in a column, and goes on at the top of the next one. What begins above the columns, such as a
  // frame around a group, runs down beside all of them.
  bool inColumns;

  bool open = false, fromAbove = false;
  bool settled = false;    // it stands on this page once, whatever the columns do
  int32_t x = 0, top = 0;  // where it was opened: the left edge of the section, and its own top
  std::vector<std::unique_ptr<PFFormattedDrawingObject>> pieces;  // the parts that are drawn

  bool isHorizontalLine() const {
    return object->IsLineObject() && static_cast<RDLineObject*>(object)->IsHorizontal();
  }
  // Where the object begins in its first section, and where it ends in its last. Both count from the top of
  // that part of the section which stands on this page.
  int32_t startIn(const PFFormattedSection& section) const {
    return object->GetPosition().y + FindMove(section.movedDrawings, *object).top - section.resumeOffset;
  }
  int32_t bottomIn(const PFFormattedSection& section) const {
    return object->endPoint.y + FindMove(section.movedDrawings, *object).bottom - section.resumeOffset;
  }
  // Whether it has ended in an earlier part of its last section.
  bool endsAbove(const PFFormattedSection& section) const {
    if (object->extendToBottomOfSection || !section.resumed) return false;
    const int32_t end = bottomIn(section);
    return end < 0 || (end == 0 && (first < last || startIn(section) < 0));
  }
  // Where the object ends on the page. Nothing if it goes on with the next part of its last section.
  std::optional<int32_t> endIn(const PFFormattedSection& section) const {
    const bool followsSection = object->extendToBottomOfSection;
    const int32_t end = followsSection ? section.size.cy : bottomIn(section);
    if (section.continued && (followsSection || end > section.size.cy)) return {};
    return section.position.y + (lostItsEnd ? std::min(end, section.size.cy) : end);
  }
  bool reachesInto(const PFFormattedSection& section, int32_t place) const {
    return first < place && (place < last || (place == last && !endsAbove(section)));
  }

  void begin(int32_t left, int32_t y, bool continuation) {
    open = true;
    x = left;
    top = y;
    fromAbove = continuation;
  }
  void close(int32_t bottom, bool goesOn) {
    open = false;
    // A horizontal line lies above its place. At the top of the page it would lie outside.
    if (isHorizontalLine())
      top = bottom = std::max(bottom, object->GetPosition().y - object->GetFullRect().top);
    const Rect rect{x + object->GetPosition().x, top, x + object->endPoint.x, std::max(top, bottom)};
    if (object->IsLineObject())
      pieces.push_back(std::make_unique<PFFormattedLineObject>(static_cast<RDLineObject&>(*object), rect));
    else
      pieces.push_back(std::make_unique<PFFormattedBoxObject>(static_cast<RDBoxObject&>(*object), rect));
    pieces.back()->SetTopEdgeDrawn(!fromAbove);
    pieces.back()->SetBottomEdgeDrawn(!goesOn);
  }
};

class CrossSectionBuilder {
 public:
  explicit CrossSectionBuilder(const PFFormattedPage& page)
      : page_(page), report_(page.GetFormattedReport()) {
    for (const RDSection* section : report_.GetDefinition().GetSections())
      if (takesPart(*section))
        for (auto& object : section->GetObjects())
          if (object->IsDrawingObject()) add(static_cast<RDDrawingObject&>(*object), placeOf(*section));
  }

  std::vector<Span> build() && {
    for (auto& section : page_.GetSections())
      if (!section->IsTransient() && !spans_.empty()) visit(*section);
    const int32_t pageBottom = page_.contentHeightPage ? page_.GetContentHeight() : page_.GetSize().cy;
    for (Span& span : spans_) {
      if (!span.open) continue;
      const bool endWasLeftOut = page_.lastPage && previous_;
      span.close(endWasLeftOut ? endAbove(span) : pageBottom, !endWasLeftOut);
    }
    return std::move(spans_);
  }

 private:
  // Sections within a group that a server has formed are not in the run. But what begins there may end in the
  // group's footer, as where the records are read.
  bool takesPart(const RDSection& section) const {
    return report_.GetSectionIndex(&section) != kNotFound ||
           (section.GetAreaKind() != AreaKind::Page &&
            LevelOf(*section.GetAreaPair()) > report_.GetRange().highestLevel);
  }
  void add(RDDrawingObject& object, int32_t place) {
    const int32_t end = report_.GetDefinition().GetSectionIndex(object.GetEndSection());
    const bool inColumns = report_.GetDefinition().settings.kind != ReportKind::Columnar &&
                           object.GetSection()->GetArea()->IsMultiColumn();
    spans_.push_back({&object, place, end < 0 ? place : end, end < 0, inColumns});
  }
  int32_t placeOf(const RDSection& section) const {
    return report_.GetDefinition().GetSectionIndex(&section);
  }

  void visit(const PFFormattedSection& section) {
    const int32_t place = placeOf(section.GetSection());
    const bool ofPage = section.GetAreaKind() == AreaKind::Page;
    const bool pageFooter = ofPage && !section.IsHeader();
    const bool otherColumn = !ofPage && previous_ && previous_->columnLeft != section.columnLeft;

    for (Span& span : spans_) {
      const bool newColumn = otherColumn && span.inColumns;
      const bool takesUp = !ofPage && (!bodyHasBegun_ || newColumn);
      // The object's last section was left out, or the column ends.
      const bool inside = span.reachesInto(section, place) || (place == span.first && section.resumed);
      if (span.open && previous_ && !pageFooter && (!inside || newColumn)) span.close(endAbove(span), inside);
      if (!span.open && !span.settled && span.reachesInto(section, place) && !hasEnded(span, section)) {
        const bool startWasLeftOut = section.IsLevelSuppressed(*span.object->GetSection());
        // It comes from the page or column before, or its first section was left out just before this one.
        if (takesUp || section.suppressedLevels)
          span.begin(leftOf(span, section), section.position.y, takesUp && !startWasLeftOut);
      }
      if (!span.open && place == span.first) beginOwn(span, section);
      if (span.open && place == span.last)
        if (auto end = span.endIn(section)) span.close(*end, /*goesOn=*/false);
    }
    if (!pageFooter) {
      previous_ = &section;
      if (!section.IsUnderlay()) lowest_ = std::max(lowest_, section.GetRect().bottom);
    }
    if (section.IsBody() && !isReportHeader(section)) bodyHasBegun_ = true;
  }

  // Where an object ends whose last section was left out. The last column may be shorter than others.
  int32_t endAbove(const Span& span) const {
    const bool besideColumns =
        !span.inColumns && report_.GetDefinition().settings.kind != ReportKind::Columnar;
    return besideColumns ? lowest_ : previous_->GetRect().bottom;
  }

  // The section lies within the group in which the object has begun, and may stand further in.
  static int32_t leftOf(const Span& span, const PFFormattedSection& section) {
    const RDAreaPair& start = *span.object->GetSection()->GetAreaPair();
    const size_t level = start.GetKind() == AreaKind::Page ? 0 : LevelOf(start);
    const auto& indents = section.groupIndents;
    const int32_t indent = level && !indents.empty() ? indents[std::min(level, indents.size()) - 1] : 0;
    const int32_t left = span.inColumns ? section.columnLeft : 0;
    return left + indent + (*span.object->GetSection()->GetArea()->GetOptions()).areaValue;
  }

  // An object that begins in a header and ends in a header or the details is drawn only with the group's
  // first record. A page that shows one inner group alone (`openedLevel`) has no such objects of the headers
  // around it.
  bool hasEnded(const Span& span, const PFFormattedSection& section) const {
    const RDSection& start = *span.object->GetSection();
    const RDSection& end = span.lostItsEnd ? start : *span.object->GetEndSection();
    const auto isAboveRecords = [](const RDSection& one) {
      return one.IsHeader() && one.GetAreaKind() != AreaKind::Page;
    };
    if (start.GetAreaKind() == AreaKind::Detail || !isAboveRecords(start) || !isAboveRecords(end))
      return false;
    if (LevelOf(*start.GetAreaPair()) < page_.openedLevel) return true;
    const RecordMarks& record = section.GetRecordState().position[RecordSlot::Current];
    return !record.startsGroup || record.startLevel > LevelOf(*start.GetAreaPair());
  }

  void beginOwn(Span& span, const PFFormattedSection& section) {
    const int32_t y = span.startIn(section);
    if (span.first == span.last && span.endsAbove(section)) return;
    if (section.continued && (y >= section.size.cy || (span.isHorizontalLine() && !span.endIn(section))))
      return;
    span.begin(section.position.x, section.position.y + std::max(y, 0), y < 0);
    if (section.GetAreaKind() == AreaKind::Page || isReportHeader(section)) settle(span, section);
  }

  // What begins above the columns runs straight down to its end.
  void settle(Span& span, const PFFormattedSection& start) {
    const auto& sections = page_.GetSections();
    for (size_t i = size_t(page_.FindSection(&start)); i < sections.size(); ++i) {
      const PFFormattedSection& section = *sections[i];
      if (section.IsTransient() || placeOf(section.GetSection()) != span.last) continue;
      if (auto end = span.endIn(section)) {
        span.close(*end, /*goesOn=*/false);
        span.settled = true;
        return;
      }
    }
  }

  static bool isReportHeader(const PFFormattedSection& section) {
    return section.GetAreaKind() == AreaKind::Report && section.IsHeader();
  }

  const PFFormattedPage& page_;
  const RDFormattedReport& report_;
  std::vector<Span> spans_;                       // in drawing order
  const PFFormattedSection* previous_ = nullptr;  // never a page footer
  int32_t lowest_ = 0;  // the end of all sections so far, but for page footers and underlays
  bool bodyHasBegun_ = false;
};

}  // namespace

void PFFormattedPage::BuildCrossSectionObjects() {
  if (std::exchange(crossSectionObjectsBuilt_, true)) return;
  for (Span& span : CrossSectionBuilder(*this).build())
    std::ranges::move(span.pieces, std::back_inserter(span.object->IsLineObject() ? lines_ : boxes_));
}

}  // namespace vr
