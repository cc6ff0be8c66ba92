// A report object as it stands on one page, for one record. Lengths are twips, positions count from the top
// left corner of the formatted section, and the size is that without the border.
//
//   RDReportObject::CreateFormattedObject   may make none
//   SetFormatInstance                       if the section has resolved it already
//   Resume                                  if the page began with a split state for it
//   Format | PlaceAtDesignBounds            both put it at its place in the design, a resumed one at the top
//   SetPosition, SetSection                 in a resumed section, up by what is printed of that
//   Split | Withdraw                        if it crosses the end of the page
//   FitToContent, UpdateBounds              once it is certain that it stays on this page
//
// A piece that goes on at the next page has left a split state in that page's state.
#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "framework/base/object.h"
#include "framework/base/ref.h"
#include "platform/base/types.h"

namespace vr {

class DSDataSourceBase;
class DSRecordReader;
class DSReportParameters;
class FLVariableSnapshot;
class PageContentWriter;
class PFFormattedPage;
class PFFormattedSection;
class PFReportFormatter;
class QMDrawContext;
class RDReportObject;
struct BorderDrawing;
struct FLNamedValue;
struct FormulaContext;
struct GroupPath;
struct PFSplitState;
struct RDAdornmentTypeInstance;
struct RDReportObjectFormatInstance;

enum class FormatMode {
  Output,
  SizeOnly,  // the page is formatted only to reach later ones
};

// The sheets to the right, for a grid in a subreport. It goes on there in frames that have another width than
// that in which it begins.
struct FurtherSheets {
  int32_t width = 0;     // of the room in each frame
  int32_t distance = 0;  // from where one sheet begins to where the next one does
};

struct FormatRequest {
  DSRecordReader& reader;
  QMDrawContext& measuring;
  int32_t bottomLimit = INT32_MAX;             // the height that the section has on this page
  int32_t rightLimit = INT32_MAX;              // the width of a sheet; a wide grid goes on at the next one
  int32_t sectionLeft = 0;                     // where the section begins on the sheet
  std::optional<FurtherSheets> furtherSheets;  // none: they are as wide as the first, and follow at once
  int32_t sectionOffset = 0;                   // the height of the section on earlier pages
  const FLVariableSnapshot* pageStateIn = nullptr;  // The state at which this page began.
  // The state of the next page. Without one, nothing goes on there.
  FLVariableSnapshot* pageStateOut = nullptr;
  bool noRetry = false;      // the next page would offer no more room: what is kept together is cut too
  bool placeholder = false;  // what does not move the end of the page may be left for later
  bool pageCountIsKnown = false;
  PFReportFormatter* formatter = nullptr;  // of the report; subreports need it
  const PFFormattedPage* page = nullptr;   // with what stands there already
};

struct SplitRequest {
  int32_t breakLine = 0;  // counted as the object's position is by now. Split may move it up.
  const FLVariableSnapshot* pageStateIn = nullptr;
  FLVariableSnapshot* pageStateOut = nullptr;
  bool force = false;  // one line stays, even if it does not fit
};

struct TextSearch {
  std::string_view text;
  bool matchCase = false, wholeWord = false;
};

// What lies at a point of a chart, a map or a subreport. Nothing here sets or reads `name`, `found` and
// `opensSubreport`.
struct DrillDownInfo {
  std::string text;
  uint32_t pageNumber = 0;
  std::optional<Point> place;
};

class PFFormattedObject : public QMObject {
 public:
  PFFormattedObject(const PFFormattedObject&) = delete;
  ~PFFormattedObject() override;

  RDReportObject& GetReportObject() const { return reportObject_; }
  virtual PFFormattedSection* GetSection() const { return section_; }
  void SetSection(PFFormattedSection* section) { section_ = section; }
  virtual Point GetSectionOrigin() const;  // on the page

  // ---- The kind
  virtual bool IsGrid() const { return false; }
  virtual bool IsAnalysisObject() const { return false; }
  virtual bool IsFieldInCrossTab() const { return false; }
  virtual bool IsTextInCrossTab() const { return false; }
  virtual bool IsSimpleObject() const { return true; }  // no subreport and no grid
  virtual bool IsNotSubreport() const { return true; }
  virtual bool HasResolvedText() const { return false; }  // It shows another text than the design has.

  // ---- Formats for its record; null until they are resolved
  const RDReportObjectFormatInstance* GetFormatInstance() const { return format_.get(); }
  const RDAdornmentTypeInstance* GetBorderInstance() const { return border_.get(); }
  void SetFormatInstance(std::shared_ptr<const RDReportObjectFormatInstance> format) {
    format_ = std::move(format);
  }
  void SetBorderInstance(std::shared_ptr<const RDAdornmentTypeInstance> border) {
    border_ = std::move(border);
  }
  ErrorCode ResolveFormats(const FormulaContext&);  // An object format that was set before stays.
  virtual bool IsVisible() const;
  virtual bool IsBlank() const { return !IsVisible(); }
  virtual bool HasEmptyContent() const { return IsBlank(); }  // Only its border may show.

  // ---- Position and size
  virtual Point GetPosition() const { return position_; }
  virtual void SetPosition(Point position) { position_ = position; }
  Size GetSize() const { return size_; }
  Rect GetRect() const;
  Rect GetOuterRect() const;           // with the border's lines and its shadow
  int32_t GetTopBorderExtent() const;  // both are 0 at an open edge
  int32_t GetBottomBorderExtent() const;
  virtual void FitToContent(QMDrawContext& measuring) {}
  void UpdateBounds() { bounds_ = GetOuterRect(); }
  const Rect& GetBounds() const { return bounds_; }
  bool ContainsPoint(Point point) const { return bounds_.contains(point); }
  bool IsAfter(const PFFormattedObject& other) const { return other.IsBefore(*this); }  // in reading order
  bool IsBefore(const PFFormattedObject&) const;

  // ---- Formatting
  void Resume(const PFSplitState&);
  ErrorCode PlaceAtDesignBounds(DSRecordReader&);  // Places it without formatting its content.
  // Sets `dropped` if the object finds no room here, and is to be formatted again on the next page.
  virtual ErrorCode Format(bool& dropped, const FormatRequest&);
  // What stands on the sheets to the right. It belongs to the same section.
  virtual std::vector<std::unique_ptr<PFFormattedObject>> TakeFurtherPieces() { return {}; }
  // Whether the page gets as many sheets as the object needs, also where that begins beyond the first.
  virtual bool WidensPage() const { return false; }
  bool noContent = false;  // only its size is wanted

  // ---- Page breaks
  bool IsResumed() const { return resumed_; }
  bool IsContinued() const { return continued_; }
  bool IsOpenAtPageBreak() const;
  virtual bool CanSplit() const;
  // Cuts the object at the break line. If nothing of it fits, `kept` is false and it is as it was.
  virtual ErrorCode Split(bool& kept, SplitRequest&);
  // Takes the object off this page after all, so that the next page finds it as this one did.
  void Withdraw(const FLVariableSnapshot* pageStateIn, FLVariableSnapshot* pageStateOut) const;

  // ---- Drawing. The offset is that of its section.
  virtual void Draw(QMDrawContext&, const Rect& clip, Point offset);
  virtual void DrawContent(QMDrawContext&, const Rect& clip, Point offset) {}
  virtual void DrawBorder(QMDrawContext&, const Rect&) const;
  // May move the box in which it is drawn. Nothing here overrides it.
  virtual void AdjustContentRect(Rect&, Point offset) const {}

  // ---- For a viewer
  // The position counts characters: where to begin, then where the match is.
  virtual bool FindText(const TextSearch&, int32_t& position) const { return false; }
  // What a grid or a subreport shows here: a text is sought in these instead.
  virtual std::vector<const PFFormattedObject*> ListObjectsWithin() const { return {}; }
  std::string GetToolTipText() const;
  const std::string& GetSecondText() const;  // the hyperlink
  bool IsLink() const;
  virtual bool HasDrillDownPath() const { return false; }
  // The point is one of the page.
  virtual ErrorCode GetDrillDownPath(const DSReportParameters& parent, Point, GroupPath&,
                                     std::string& text) const;
  virtual ErrorCode GetDrillDownParameters(const DSReportParameters& parent, DSDataSourceBase*& source,
                                           Ref<DSReportParameters>&) const;
  virtual ErrorCode GetDrillDownInfo(const DSReportParameters& parent, Point, DrillDownInfo&) const;

  // ---- Into the content of a page
  virtual bool IsDeferred() const { return deferred_; }  // its content can only be completed later
  // Whether a page may have a placeholder for the object, if its viewer allows them. The second also asks
  // what stands within the object.
  virtual bool CanUsePlaceholder() const { return deferred_; }
  virtual bool WritesAsPlaceholder() const { return CanUsePlaceholder(); }
  // Bring what it shows into memory, and let it go. Nothing here calls them: values load themselves.
  virtual ErrorCode LoadValue() { return 0; }
  virtual void UnloadValue() {}
  virtual void RegisterResources(PageContentWriter&);
  virtual ErrorCode Save(PageContentWriter&, Point offset) = 0;
  ErrorCode SavePlaceholder(PageContentWriter&) const;

 protected:
  explicit PFFormattedObject(RDReportObject&, PFFormattedSection* = nullptr);

  const PFSplitState* resumedFrom(const FLVariableSnapshot* pageStateIn) const;  // null for a first piece
  // What its conditional formulas see besides the record. A grid fills the list for those in its cells.
  virtual ErrorCode describeRecord(FormulaContext&, std::vector<FLNamedValue>& cell) const { return 0; }
  void takeDesignBounds();  // Takes the design's bounds, less what earlier pages have printed.
  int32_t heightLeft(int32_t whole) const;  // what they have not printed

  ErrorCode SaveCommon(PageContentWriter&, Point offset) const;
  ErrorCode saveTexts(PageContentWriter&) const;  // the tool tip and the second text

  Point position_;
  Size size_;
  std::shared_ptr<const RDReportObjectFormatInstance> format_;
  std::shared_ptr<const RDAdornmentTypeInstance> border_;
  int32_t resumeOffset_ = 0;  // the height that earlier pages have printed
  bool resumed_ = false, continued_ = false, unsplittable_ = false, deferred_ = false;

 private:
  BorderDrawing openEdges() const;

  RDReportObject& reportObject_;
  PFFormattedSection* section_;
  Rect bounds_;
};

}  // namespace vr
