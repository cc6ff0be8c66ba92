// A section as it stands at one place of one page. Lengths are twips.
#pragma once
#include <memory>
#include <vector>

#include "framework/base/pool.h"
#include "output/formatting/objects/formatted_object.h"
#include "output/formatting/page_state.h"
#include "report/bands/section.h"

namespace vr {

class DSDataSourceBase;
class PFPageContentStream;

// One bit for each level: 0 the report, 1 to n the groups, n + 1 the details, n + 2 the page.
using LevelSet = uint64_t;
// The set is empty for a level that lies too deep to have a bit.
constexpr LevelSet levelSetOf(uint16_t level) {
  return level < 8 * sizeof(LevelSet) ? LevelSet(1) << level : 0;
}
uint16_t LevelOf(const RDAreaPair&);

// Where a search for a text begins, and then where it has found it. -1: at the edge from which it comes.
// Forwards a match may begin at the cursor; backwards it begins before it.
struct TextCursor {
  int32_t section = -1, object = -1;  // by their indexes
  int32_t position = -1;              // characters
  bool operator==(const TextCursor&) const = default;
};

class PFFormattedSection : public QMObject, public RefCounted, public Pooled<PFFormattedSection> {
 public:
  using Options = std::shared_ptr<const RDSectionOptionsInstance>;
  // A transient section stands for an area of which nothing prints: it has no size, no options and no
  // objects.
  PFFormattedSection(RDSection&, DSDataSourceBase*, Ref<const PFRecordState>, bool transient = false);
  ~PFFormattedSection() override;

  RDSection& GetSection() const { return section_; }
  RDAreaPair& GetAreaPair() const { return *section_.GetAreaPair(); }
  AreaKind GetAreaKind() const { return section_.GetAreaKind(); }
  bool IsHeader() const { return section_.IsHeader(); }  // The details count as a header.
  uint16_t GetLevel() const { return LevelOf(GetAreaPair()); }
  bool IsTransient() const { return transient_; }
  bool IsBody() const { return !transient_ && !repeating && GetAreaKind() != AreaKind::Page; }

  // ---- The record
  DSDataSourceBase* GetDataSource() const { return source_; }
  const PFRecordState& GetRecordState() const { return *record_; }
  uint32_t GetRecordNumber() const { return record_->GetNumber(); }
  // The reader gets a copy of the running totals. The variables stay as they are.
  ErrorCode OpenRecordReader(Ref<DSRecordReader>&) const;

  // ---- The objects, in drawing order
  const std::vector<std::unique_ptr<PFFormattedObject>>& GetObjects() const { return objects_; }
  void AddObject(std::unique_ptr<PFFormattedObject>);
  void InsertObject(std::unique_ptr<PFFormattedObject>);  // at the front; nothing here calls it
  // Also answers 0 if the object is not there, as one in the cell of a grid, which only the grid lists.
  int32_t IndexOf(const PFFormattedObject*) const;

  const RDSectionOptionsInstance* GetOptions() const { return options_.get(); }
  void SetOptions(Options options) { options_ = std::move(options); }
  bool GetSuppressIfBlank() const { return options_ && options_->suppressIfBlank; }
  bool IsUnderlay() const { return options_ && options_->underlaySection; }
  bool IsBlank() const { return blank; }
  bool IsLevelSuppressed(const RDSection& of) const {
    return suppressedLevels & levelSetOf(LevelOf(*of.GetAreaPair()));
  }
  Rect GetRect() const { return {position.x, position.y, position.x + size.cx, position.y + size.cy}; }

  // ---- On a finished page (page_drawing.cpp, page_search.cpp). The offset is that of the page.
  void FitWidth(int32_t least);
  void DrawBackground(QMDrawContext&, Point offset) const;
  void Draw(QMDrawContext&, const Rect& clip, Point offset) const;
  PFFormattedObject* HitTest(Point inSection) const;
  bool FindText(const TextSearch&, TextCursor&, bool forward) const;
  // Answers false unless the section is a group's or the report's.
  bool GetGroupPath(GroupPath&, std::string* name = nullptr) const;
  bool MatchesGroupItem(const GroupPath&) const;  // True if it belongs to that group, or stands within it.

  // ---- Into the content of a page (page_content.cpp). A transient section has no part in it.
  void RegisterResources(PFPageContentStream&) const;
  ErrorCode Save(PFPageContentStream&) const;

  Point position;  // in the printable area
  int32_t columnLeft = 0;
  // How far in the groups around it stand, from the outermost; empty if none does.
  std::vector<int32_t> groupIndents;
  Size size;
  int32_t resumeOffset = 0;  // its height on earlier pages
  bool resumed = false, continued = false;
  bool repeating = false;  // The section is a group header repeated at the top of a page.
  bool firstOfArea = false;
  bool isSpaceAbove = false;  // An empty report header: what comes next is the first thing on its page.
  bool blank = true;
  // Groups start or end here at the following levels, and all inside them.
  bool startsGroup = false, endsGroup = false;
  uint16_t startLevel = 0, endLevel = 0;
  LevelSet suppressedLevels = 0;      // The levels of the sections that were left out just before it.
  std::vector<PFMove> movedDrawings;  // the lines and boxes in it that stand further down than in the design

 private:
  friend class PFFormattedPage;
  RDSection& section_;
  DSDataSourceBase* source_;
  Ref<const PFRecordState> record_;
  Options options_;
  std::vector<std::unique_ptr<PFFormattedObject>> objects_;
  uint32_t mark_ = 0;
  bool transient_;
};

// Opens a reader that stands at the record. Null `variables` leave the variables as they are.
ErrorCode openReaderAt(DSDataSourceBase&, const PFRecordState&, const FLVariableValueSet* variables,
                       Ref<DSRecordReader>&);

}  // namespace vr
