// One page: its sections in the order in which they were placed. Lengths are twips, and count from the top
// left corner of the printable area. The page builder fills it; after that it is only read.
#pragma once
#include <functional>
#include <map>

#include "output/formatting/formatted_section.h"
#include "output/formatting/page_lines.h"

namespace vr {

class PFReportFormatter;
class RDFormattedReport;

class PFFormattedPage : public QMObject, public RefCounted {
 public:
  // The size is that of the body: the page footer stands below it.
  PFFormattedPage(uint32_t number, Size, PFReportFormatter*, RDFormattedReport&);
  ~PFFormattedPage() override;

  uint32_t GetPageNumber() const { return number_; }
  Size GetSize() const { return size_; }
  PFReportFormatter* GetFormatter() const { return formatter_; }
  RDFormattedReport& GetFormattedReport() const { return *report_; }
  const std::vector<Ref<PFFormattedSection>>& GetSections() const { return sections_; }
  int32_t FindSection(const PFFormattedSection*) const;  // Answers -1 if it is not there.
  PFFormattedSection* FirstBodySection() const;          // repeated headers don't count
  PFFormattedSection* LastBodySection() const;
  int32_t GetPageHeaderHeight() const;
  bool HasDeferredObjects() const;     // whose content is known only later
  bool HasPlaceHolderObjects() const;  // that the content of the page may leave to a placeholder

  bool lastPage = false;
  bool formattedBeforeCountWasKnown = false;
  bool contentHeightPage = false;  // Lines and boxes that go on end with the content, as in a subreport.
  uint16_t openedLevel = 0;        // of the group that is shown alone, without what is around it; 0: none is

  // ---- Placing (page_placing.cpp)
  // What the section finds. `underlays` tells whether it is an underlay itself, and `record` is its record:
  // the next section of the same area and record may lie over an underlay.
  Size GetAvailableSpace(const RDSection&, bool underlays, uint32_t record) const;
  int32_t GetColumnLeft(const RDSection&) const;  // 0 for a section that does not stand in columns
  bool AddSection(Ref<PFFormattedSection>);       // Answers false if the section is blank and suppressed.
  void AddPlaceholder(Ref<PFFormattedSection>);   // a transient one, for an area of which nothing prints
  void MarkSuppressedArea(const RDSection&);
  void NoteSectionLevel(
      const RDSection&);  // a footer ends the underlays within it, also when it is not shown
  void AdvanceY(int32_t);
  void PushSectionsToBottom(const PFFormattedSection& from);

  // Marks rise, and stay good while sections come and go.
  uint32_t TakeMark() { return ++marks_; }
  // An empty report header is only space above the body, and doesn't count: nothing stands there yet.
  bool HasBodyBefore(uint32_t mark = UINT32_MAX) const;
  bool ShowsValueOf(const RDReportObject&) const;  // of any record
  int32_t GetSpaceAbove() const;
  void CutSpaceAbove(int32_t by);          // What stands below it moves up. Does nothing below 1.
  void RemoveSectionsFrom(uint32_t mark);  // Afterwards only the page footer or a new column may follow.
  void Reset();                            // takes the repeated headers away

  void NextColumn();  // Call it after an area in columns.
  bool CanStartNewColumn() const;
  void StartNewColumn();
  // Then the columns are shorter than on the next page.
  bool HasBodyAboveColumns() const;
  // Answers 0 when no whole label is left on the page, unless this one may be cut.
  int32_t GetRoomInLabel(bool mayBeCut) const;

  // ---- Lines and boxes, in drawing order (page_lines.cpp)
  using DrawingObjects = std::vector<std::unique_ptr<PFFormattedDrawingObject>>;
  void BuildCrossSectionObjects();  // Call it once, when the page is finished.
  const DrawingObjects& GetLines() const { return lines_; }
  const DrawingObjects& GetBoxes() const { return boxes_; }

  // ---- The size and its picture (page_drawing.cpp, page_preview.cpp)
  // Answers where the widest section ends. The first call makes all sections so wide at least.
  int32_t GetContentWidth(int32_t width = 0);
  int32_t GetContentHeight() const;
  // Widens the sections that hold grids and subreports, and answers the width that the page then needs.
  int32_t WidenToGrids();
  // For a subreport: takes what of its grids stands on the sheets to the right, by the sheet's left edge.
  std::map<int32_t, Ref<PFFormattedPage>> TakeFurtherSheets(int32_t distance);
  void Draw(QMDrawContext&, Point origin = {}) const;
  // The clip rectangle is counted in the same way as the origin.
  ErrorCode DrawClipped(QMDrawContext&, const Rect& clip, Point origin) const;
  void MakePreviewPicture();  // for the document's summary, or none if the document wants none

  // ---- As a stream (page_content.cpp)
  void RegisterResources(PFPageContentStream&) const;
  // Writes all that a viewer needs to show the page without the report. Within another page, which is that of
  // the report around a subreport, it writes only what stands on it, under its index.
  ErrorCode Save(PFPageContentStream&, uint16_t index = 0);

  // ---- Finding things (page_search.cpp)
  PFFormattedObject* HitTest(Point) const;  // Answers the topmost object. Lines and boxes are never hit.
  ErrorCode GetObjectAt(Point, RDReportObject*&) const;
  ErrorCode GetObjectInfoAt(const DSReportParameters& parent, Point, DrillDownInfo&) const;
  ErrorCode CallObjectAt(const DSReportParameters& parent, Point, DSDataSourceBase*&,
                         Ref<DSReportParameters>&) const;  // what a drill-down there would run on
  bool FindText(const TextSearch&, TextCursor&, bool forward) const;
  // The next functions find sections for a group. Nothing here calls them.
  // Finds among the record's sections its header from that level inwards, or its details, or else the first.
  PFFormattedSection* FindSectionForGroup(uint32_t record, uint16_t level) const;
  struct GroupSearch {
    int32_t from = -1, to = -1;  // sections, both included; -1: the page's edge
    bool forward = true;
    bool countVisibleOnly = false;  // Only visible sections count, here and in the answer.
    bool exact = true;              // If false, a forward search also accepts the following group.
  };
  struct GroupMatch {
    int32_t section;
    bool exact;
    bool operator==(const GroupMatch&) const = default;
  };
  // Finds the section where the group's name stands, else its first header or details.
  std::optional<GroupMatch> FindGroupSection(const GroupPath&, const GroupSearch&) const;

 private:
  struct Slot {
    int32_t bottom = 0, columnX = 0;
  };
  size_t slotOf(const RDSection&) const;
  bool isInColumns(const RDSection&) const;
  int32_t topFor(const RDSection&, bool underlays, uint32_t record) const;
  void place(PFFormattedSection&);
  int32_t columnWidth() const;
  void setFull();
  void drawSections(QMDrawContext&, const Rect& clip, Point origin,
                    const std::function<bool(const PFFormattedSection&)>& wanted) const;

  uint32_t number_;
  Size size_;
  PFReportFormatter* formatter_;
  Ref<RDFormattedReport> report_;
  std::vector<Ref<PFFormattedSection>> sections_;

  // Where the next section goes, the left edge of its column, the top of all columns and of the present
  // label, and how far down any column has reached.
  int32_t y_ = 0, columnX_ = 0, columnTop_ = 0, labelTop_ = 0, lowestY_ = 0;
  // How far down sections have reached, underlays too. Slot 0 is for those of any kind, 1 for the report's,
  // the next are for each group, and the last is for the details. Each slot includes the following ones.
  std::vector<Slot> slots_;
  // The slot of the last section, and that of the outermost group whose footer was hidden since then: the
  // underlays in that group end there all the same.
  size_t currentSlot_ = 0, closedSlot_ = SIZE_MAX;
  const PFFormattedSection* lastShown_ = nullptr;
  uint32_t marks_ = 0, firstBodyMark_ = UINT32_MAX;
  LevelSet suppressedLevels_ = 0;  // of the sections that were hidden since the last one came

  DrawingObjects lines_, boxes_;
  bool crossSectionObjectsBuilt_ = false;
  int32_t contentWidth_ = 0;  // 0 until it is known.
  int32_t widestExtent_ = 0;  // where the widest thing ends that WidenToGrids has found
};

}  // namespace vr
