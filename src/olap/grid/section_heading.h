// The heading of an OLAP grid: a text for each sliced dimension that it shows, in lines above the grid's body
// or left of it. In the design view the texts are the dimensions' names, on pages those of their members. It
// belongs to its grid, stands in the grid's section and takes its place from the grid.
//
//   326 { 158, placement, spacing, counts, the slice of each text, wrap width, 1 }
//     parts   lines   looks   the fields of each text: 334 { fields }   327
//   328 { height, place, count }   text objects   329                 a line
//   333 { dimension, size }   object format   font   border           a look
//
// The 1 at the end of record 326 says that records 334 follow; older headings lack them.
#pragma once
#include "olap/cubes/slice_condition.h"
#include "olap/grid_choice.h"
#include "report/formats/border.h"
#include "report/formats/font_colour.h"
#include "report/needs/grids.h"
#include "report/objects/object_format.h"
#include "report/text/text_object.h"

namespace vr {

class DSRecordReader;
class RDOlapGridObject;
class RDOlapGridSectionHeadingObject;

extern const ObjectKind kOlapGridSectionHeadingKind;

// The text object of one dimension. On the clipboard and in files it is like any other.
class RDSectHeadText final : public RDTextObject {
 public:
  RDSectHeadText() = default;
  RDSectHeadText(RDOlapGridSectionHeadingObject&, std::string_view);

  RDReportObject* GetOwningGridObject() const override;
  void SetSize(Size) override;  // The grid lays its heading out anew.
  bool DrawContent(QMDrawContext&, Point offset, std::optional<Color>) override;

  std::string dimension;  // what it shows in the design view
};

// One dimension of the heading. When fields tell its member, a record's first one that is not empty is shown.
struct RDSectHeadElement {
  std::unique_ptr<RDOlapGridQualifyDimCondition> slice;  // a copy of the grid's
  std::vector<FieldReference> fields;
  std::unique_ptr<RDSectHeadText> text;  // The text in it is the member's name.
};

// The texts of the elements from `first` on.
struct RDSectHeadLine {
  size_t first = 0, count = 0;
  Size size;    // counted from the heading's left edge, with the spacing before the first text
  Point place;  // in the heading
};

// How the text of a dimension looks. It is kept for when a dimension comes back.
struct RDSectHeadDimFmtInfo : QMObject {
  std::string dimension;
  RDReportObjectFormat format;
  RDFontColour look;
  RDAdornmentType border;
  Size size;
};

class RDOlapGridSectionHeadingObject final : public RDReportObject {
 public:
  RDOlapGridSectionHeadingObject();  // Makes an empty object, to be filled by reading.
  // Makes a heading without texts. It stands above the grid, or is not placed at all.
  RDOlapGridSectionHeadingObject(RDOlapGridObject&, OLAPItemEntry::Placement);
  ~RDOlapGridSectionHeadingObject() override;

  OLAPItemEntry::Placement GetPlacement() const { return placement_; }
  Size GetSpacing() const { return spacing_; }  // before each text, and above each line
  const std::vector<RDSectHeadElement>& GetElements() const { return elements_; }
  const RDSectHeadElement* GetElementOfObject(
      const RDReportObject&) const;  // null for one that is not its own
  const std::vector<RDSectHeadLine>& GetLines() const { return lines_; }
  size_t GetLineCount() const { return lines_.size(); }
  // What the element's text shows on pages for the reader's record.
  ErrorCode FormatElementText(const RDSectHeadElement&, DSRecordReader&, std::string&) const;

  void GetHeadingSettings(OLAPItemEntry&) const;
  // Shows these dimensions. Answers error::notSupported when the grid has no slice of one. Without `force` it
  // keeps its size while its placement stays.
  ErrorCode SetHeadingSettings(const OLAPItemEntry&, bool force);

  // ---- The grid calls these
  void LayoutLines();             // Breaks the texts into lines, from which its size comes.
  void PlaceLines();              // Puts itself and its lines into their places beside the grid.
  void RefreshAfterCubeChange();  // The grid has another cube: the texts follow its slices.
  void RefreshAfterReconcile();   // The cube may have lost dimensions. If it has, their texts go.
  // Drops the objects of an older heading, in place of which it has texts. They stay until the report is
  // loaded.
  void ClearHeadingObjects() { converted_.clear(); }
  // The text object at the point; the heading itself beside them; null outside.
  RDReportObject* HitTest(Point inSection);
  HeadingSizes GetSizes() const;
  void SetSizes(const HeadingSizes&);  // The lines follow with the next LayoutLines.
  // Answers the full rectangle that it would have if it, or one of its texts, grew by so much. The growth
  // becomes what there is room for.
  Rect AdjustElementSize(const RDReportObject&, Size& growth);

  // ---- RDReportObject
  const ObjectKind& kind() const override { return kOlapGridSectionHeadingKind; }
  RDReportObject* GetOwningGridObject() const override;
  bool CanMove() const override { return false; }
  bool CanMoveHorizontally() const override { return false; }
  bool CanMoveVertically() const override { return false; }
  bool CanResizeVertically() const override { return false; }
  ErrorCode SetSection(RDSection*) override;
  void SetSize(Size) override;  // The texts wrap at that width.
  void GetUsedFields(FieldCollector&, FieldWalk) const override;
  // The searches below find the heading itself too, not only what it contains.
  bool ContainsObject(const RDReportObject&) const override;
  bool GetObjectLocation(const RDReportObject&, ObjectLocation&) const override;
  RDReportObject* GetObjectAtLocation(const ObjectLocation&) const override;
  bool DrawContent(QMDrawContext&, Point offset, std::optional<Color>) override;
  ErrorCode CreateFormattedObject(std::unique_ptr<PFFormattedObject>&, DSRecordReader&) override;
  ErrorCode WriteBounds(QMTSLVStream&) override;

  // ---- Stored forms, beyond those of all report objects. The grid has its slices already.
  // Answers error::recordNotFound when the grid's record ends without a heading.
  ErrorCode LoadFromRecord(QMTSLVStream&, RDOlapGridObject&);
  ErrorCode StoreToArchive(QMArchive&) override;
  using RDReportObject::LoadFromArchive;
  ErrorCode LoadFromArchive(QMArchive&, RDOlapGridObject&);  // what follows its class

 private:
  void linkTo(RDOlapGridObject&);
  void setOwnSize(Size size) { RDReportObject::SetSize(size); }
  void setPlacement(int32_t placement, Size spacing);  // What makes no sense becomes something that does.
  void ensureWidth();                                  // for its widest text
  void removeUnslicedOnes();                           // The dimensions of removed elements may come back.
  void breakLines();

  ErrorCode makeElement(const RDOlapGridQualifyDimCondition&, RDSectHeadElement&) const;
  ErrorCode gatherFields(RDSectHeadElement&) const;
  ErrorCode nameMember(const RDSectHeadElement&, std::string&) const;
  void makeText(RDSectHeadElement&, std::string_view);  // in the look of its dimension
  RDSectHeadDimFmtInfo* findLook(std::string_view dimension) const;
  void keepLooks();
  void refreshElements();

  ErrorCode SaveFields(QMTSLVStream&) override;
  ErrorCode LoadFromStream(QMTSLVStream&) override;
  ErrorCode SaveParts(QMTSLVStream&) override;
  ErrorCode LoadParts(QMTSLVStream&, RDSection*) override;
  ErrorCode transferFields(FieldSink&);
  ErrorCode transferSlice(FieldSink&, RDSectHeadElement&) const;
  ErrorCode saveLine(QMTSLVStream&, const RDSectHeadLine&);
  ErrorCode loadLine(QMTSLVStream&, RDSection*, std::vector<std::unique_ptr<RDReportObject>>&);
  // Gives the texts to the elements, in their order. Those that are missing are made.
  void takeTexts(std::vector<std::unique_ptr<RDReportObject>>);

  RDOlapGridObject* grid_ = nullptr;
  OLAPItemEntry::Placement placement_ = OLAPItemEntry::Above;
  Size spacing_{100, 100};
  int32_t wrapWidth_ = 0;  // Lines are broken there. The heading itself may be wider, for its widest text.
  std::vector<RDSectHeadElement> elements_;
  std::vector<RDSectHeadLine> lines_;
  std::vector<std::unique_ptr<RDSectHeadDimFmtInfo>> looks_;  // each dimension once
  std::vector<std::unique_ptr<RDReportObject>> converted_;    // see ClearHeadingObjects
  // What the record says, for reading what follows it.
  struct {
    int64_t lines = 0, looks = 0;
    bool fields = false;
  } announced_;
};

void registerHeadingClasses();  // Makes its classes known to archives. Called once, at start.

}  // namespace vr
