// What can stand in a section. Lengths are twips, positions count from the section's top left corner.
//
// While a client handles the section's format event, setters write overrides and getters prefer them; the
// design stays as it is, and ClearFormattingState brings it back.
#pragma once
#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "platform/base/types.h"
#include "report/fields/field_walk.h"
#include "report/formats/shared_format.h"
#include "report/named_object.h"
#include "report/objects/object_kind.h"
#include "report/objects/overridable.h"

namespace vr {

class COleDataSource;
class DataObject;
class DSRecordReader;
class FieldReference;
class LogicalFont;
class PFFormattedObject;
class QMDrawContext;
class RDAdornmentType;
class RDContainerRef;
class RDFieldDefinition;
class RDFieldFormat;
class RDFontColour;
class RDGuideline;
class RDGuidelineConnection;
class RDReportDefinition;
class RDReportObjectFormat;
class RDSection;
class RDXmlTag;
struct GuidelinePositions;
struct InstanceRun;

// How stored guidelines find an object again. 0xFFFF stands for none.
struct ObjectLocation {
  uint16_t section = 0xFFFF, place = 0xFFFF;
  std::array<uint16_t, 4> cell{0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF};  // within a grid
  bool isInGrid() const { return cell != ObjectLocation().cell; }
  bool operator==(const ObjectLocation&) const = default;
};

class RDReportObject : public RDNamedObjectWithProxy {
 public:
  ~RDReportObject() override;

  // ---- The kind
  virtual const ObjectKind& kind() const = 0;
  uint16_t GetKind() const { return kind().kind; }
  uint16_t GetKindClass() const { return kind().kindClass; }
  virtual uint16_t GetExportKind() const { return kind().exportKind; }
  std::string GetKindName() const;
  bool GetClassID(GUID&) const override;
  bool IsFieldObject() const { return is(ObjectTrait::Field); }
  bool IsBlobFieldObject() const { return is(ObjectTrait::BlobField); }
  bool IsTextObject() const { return is(ObjectTrait::Text); }
  bool IsLineObject() const { return is(ObjectTrait::Line); }
  bool IsBoxObject() const { return is(ObjectTrait::Box); }
  bool IsDrawingObject() const { return is(ObjectTrait::Line | ObjectTrait::Box); }
  bool IsOleObject() const { return is(ObjectTrait::Ole); }
  bool IsSubreportObject() const { return is(ObjectTrait::Subreport); }
  bool IsCrossTabObject() const { return is(ObjectTrait::CrossTab); }
  bool IsOlapGridObject() const { return is(ObjectTrait::OlapGrid); }
  bool IsGridObject() const { return is(ObjectTrait::CrossTab | ObjectTrait::OlapGrid); }
  bool IsOlapGridSectionHeadingObject() const { return is(ObjectTrait::OlapGridSectionHeading); }
  bool IsChartObject() const { return is(ObjectTrait::Chart); }
  bool IsMapObject() const { return is(ObjectTrait::Map); }
  bool IsAnalysisObject() const { return is(ObjectTrait::Chart | ObjectTrait::Map); }
  bool IsFieldObjectInCrossTab() const { return IsFieldObject() && is(ObjectTrait::InCrossTab); }
  bool IsTextObjectInCrossTab() const { return IsTextObject() && is(ObjectTrait::InCrossTab); }
  bool IsCompoundObject() const { return IsAnalysisObject() || IsGridObject() || IsSubreportObject(); }
  bool SpansSections() const { return IsDrawingObject(); }
  bool CanCopy() const { return is(ObjectTrait::CanCopy); }

  // ---- Where it is
  RDSection* GetSection() const;
  virtual ErrorCode SetSection(RDSection*);
  RDReportDefinition* GetReportDefinition() const;
  QMDocBase* GetDocument() const override;  // Also called GetNameSpace.
  RDContainerRef* GetContainerRef() const { return container_.get(); }
  void SetContainerRef(std::unique_ptr<RDContainerRef>);
  virtual bool IsInPageArea() const;  // True also if only formatted pages tell what it shows.
  bool IsInGridSectionHeading() const;
  virtual RDReportObject* GetOwningGridObject() const { return nullptr; }
  virtual bool ContainsObject(const RDReportObject&) const { return false; }
  virtual bool GetObjectLocation(const RDReportObject&, ObjectLocation&) const { return false; }
  virtual RDReportObject* GetObjectAtLocation(const ObjectLocation&) const { return nullptr; }

  // ---- Position and size. Inside a grid, getters answer section coordinates and setters take the offset.
  Point GetPosition() const;
  void SetPosition(Point);
  void SetLeft(int32_t);
  void SetTop(int32_t);
  Size GetSize() const { return size_.get(); }
  int32_t GetWidth() const { return GetSize().cx; }
  int32_t GetHeight() const { return GetSize().cy; }
  bool HasSizeOverride() const { return size_.isOverridden(); }
  virtual void SetSize(Size);
  void SetWidth(int32_t);
  void SetHeight(int32_t);
  virtual void SetRect(const Rect&);
  Rect GetContentRect() const;
  Rect GetFullRect() const;  // Includes the lines and the shadow of its border as it is now.
  // The size that its content asks for, whatever size it has now.
  virtual std::optional<Size> GetNaturalSize() const { return {}; }
  virtual std::optional<int32_t> GetBaseline() const { return {}; }  // Counts from the object's top.
  int32_t GetBaselineOrHeight() const { return GetBaseline().value_or(GetHeight()); }
  virtual void AdjustMinimumSize(Size&) const {}  // Raises it to what the indents of its text need.
  virtual bool CanMove() const { return true; }
  virtual bool CanMoveHorizontally() const { return true; }
  virtual bool CanMoveVertically() const { return true; }
  virtual bool CanResize() const { return true; }
  virtual bool CanResizeHorizontally() const { return true; }
  virtual bool CanResizeVertically() const { return true; }
  // Called when a guideline has moved it. Nothing overrides it, and nobody heeds the answer.
  virtual bool OnMoved() { return true; }

  Rect contentInsets;  // How far its text or picture lies inside each of its sides.

  // ---- Formats: those in force. To change one, copy it and set the copy.
  const RDReportObjectFormat* GetObjectFormat() const;
  const RDAdornmentType* GetAdornment() const;
  virtual ErrorCode SetObjectFormat(const RDReportObjectFormat&);
  virtual ErrorCode SetAdornment(const RDAdornmentType&);
  virtual const RDFontColour* GetFontColour() const { return nullptr; }
  virtual const RDFieldFormat* GetFieldFormat() const { return nullptr; }
  LogicalFont* GetFont() const;
  void SetCanGrow(bool);
  virtual std::string GetToolTipText();  // The format's text if there is one, else that of the kind.
  void SetToolTipText(std::string);
  bool HasHyperlink() const;
  bool HasConditionalFormulas() const;  // Counts only formulas that may change its layout.
  bool MayGrow() const;
  // Gives a group's name the default format of its type. Nobody calls it.
  virtual ErrorCode ApplyDefaultFormats() { return 0; }
  virtual void OnDefaultFormatsChanged() {}  // Formats that follow the system take what it has now.
  // Called when it has come into a section, and after loading: it takes what only the whole report tells.
  virtual ErrorCode UpdateAfterChange() { return 0; }
  virtual void InvalidateLayout() {}  // Called after a change of the printer: texts are measured anew.

  // ---- What it shows
  virtual RDFieldDefinition* GetFieldDefinition() const { return nullptr; }
  virtual void GetUsedFields(FieldCollector&, FieldWalk) const;
  // Counts only formulas that are evaluated while printing. Nobody calls it.
  bool HasFieldReferences() const;
  virtual bool HasFieldElements() const { return false; }
  virtual bool IsMultiLineCapable() const { return false; }
  virtual bool IsOnDemand() const { return false; }  // True for a subreport that waits until it is opened.
  virtual bool IsRecordDependent() const { return true; }  // False if it shows the same for all records.
  // The first: whether its formula assigns global or shared variables while pages are printed. The second:
  // whether its formula, or one that its subreport shows, assigns shared variables.
  virtual bool HasDeferredContent() const { return false; }
  virtual bool HasDeferredContentDeep() const { return false; }
  virtual bool HasLinkedParameters() const { return false; }
  // False for a chart or map in a footer whose values must be gathered while its group is printed.
  virtual bool CanFormatInSection() const { return true; }
  // Called when it leaves the report for good. Answers false if it must stay.
  virtual bool ReleaseExternalData() { return true; }
  // Reads what the object shows besides the record of the reader. See report/sources/subreport_source.h.
  virtual ErrorCode RefreshData(const InstanceRun&, DSRecordReader&, bool& ready) {
    ready = true;
    return 0;
  }

  // ---- On pages
  virtual ErrorCode CreateFormattedObject(std::unique_ptr<PFFormattedObject>&, DSRecordReader&);
  virtual void ClearFormattingState();
  // Whether a format event has changed its place, format or border.
  bool HasEventLayout() const {
    return eventPosition_ || size_.isOverridden() || eventFormat_ || eventBorder_;
  }
  virtual ErrorCode WriteBounds(QMTSLVStream&);

  // ---- In the design view. Drawing answers false if the content could not be drawn. `text` replaces the
  // colour of its texts, where it is highlighted or suppressed.
  bool Draw(QMDrawContext&, Point offset, bool highlighted);
  virtual bool DrawContent(QMDrawContext&, Point offset, std::optional<Color> text) { return true; }
  virtual void DrawOutline(QMDrawContext&, Point offset, Color);

  // ---- For clients that listen to its properties
  bool FirePropertyChange(int32_t dispatchId);  // Always answers true.
  void RaisePositionChanges();
  void RaiseBorderChanges();
  void RaiseObjectFormatChanges();
  void RaisePropertyChanges(bool fieldFormatChanged);  // Without that change it does nothing.
  void RefreshTextProxy();                             // Tells of the font and the colour.

  // ---- XML
  RDXmlTag* GetXmlTag() const;  // never null
  void AssignDefaultXmlName();

  // ---- Guidelines
  const QMPtrArray<RDGuidelineConnection>& GetConnections() const { return connections_; }
  void AddConnection(RDGuidelineConnection& c) { connections_.Add(&c); }
  void RemoveConnection(RDGuidelineConnection& c) { connections_.Remove(&c); }
  bool AttachToGuidelines(RDGuideline&);  // Answers false if no edge lies on the guideline.
  RDGuidelineConnection* FindConnectionToGuideline(const RDGuideline&) const;
  RDGuideline* FindGuidelineConnection() const;  // The guideline on which its baseline hangs.
  bool DetachFromGuideline(const RDGuideline&);
  void DetachHorizontalGuidelines();
  void DetachVerticalGuidelines();
  void GetGuidelineSnapPositions(GuidelinePositions&) const;
  // The positions of `now` that differ from those before. `force` gives all those of horizontal guidelines.
  static GuidelinePositions DiffGuidelinePositions(const GuidelinePositions& now,
                                                   const GuidelinePositions& before, bool force);
  // Attaches the object to the guidelines at these positions.
  void UpdateGuidelinesOfSection(const GuidelinePositions&);
  // Detaches the object from the guidelines at these positions.
  void UpdateGuidelineConnections(const GuidelinePositions&);
  void SnapToGuidelines();  // Takes the place and the size that its guidelines give it. Nobody calls it.

  // ---- Records: the kind's record around record 158, the parts, the kind's end mark
  static ErrorCode CreateFromStream(QMTSLVStream&, RDSection*, std::unique_ptr<RDReportObject>&);
  ErrorCode SaveTSLV(QMTSLVStream&) override;  // Also called SaveToStream.
  // Reads all that follows the header of the kind's record.
  ErrorCode LoadRecords(QMTSLVStream&, RDSection*);

  // ---- Archives and the clipboard
  ErrorCode SerializeEx(QMArchive&) override;  // reads the older form
  virtual ErrorCode StoreToArchive(QMArchive&);
  virtual ErrorCode LoadFromArchive(QMArchive&, const DataObject*, RDSection*);
  static ErrorCode CreateFromArchive(QMArchive&, RDSection*, std::unique_ptr<RDReportObject>&);
  // The drag point is in hundredths of a millimetre.
  ErrorCode CopyToClipboard(COleDataSource&, std::optional<Point> drag);
  virtual ErrorCode CopyToDataSource(COleDataSource&, std::optional<Point> drag);
  // If the data are none of ours, there is no object and no error.
  static ErrorCode CreateFromDataObject(const DataObject&, RDSection*, std::unique_ptr<RDReportObject>&);
  static ErrorCode CreateFromClipboardFormat(const DataObject&, uint16_t format, RDSection*,
                                             std::unique_ptr<RDReportObject>&);
  struct AnalysisData {
    // The kind is AnalysisContents::GetDataKind. Despite its name, `hasInstances` is the level of the group
    // from which the data come, 0 for the report; 0xFFFF: none.
    uint16_t kind = 0, hasInstances = 0xFFFF;
  };
  // What a chart or a map adds to its descriptor.
  virtual AnalysisData GetAnalysisData() const { return {}; }

 protected:
  RDReportObject();  // Makes an empty object, to be filled by reading.
  explicit RDReportObject(RDSection*, const RDReportObjectFormat* = nullptr,
                          const RDAdornmentType* = nullptr);

  bool is(ObjectTrait any) const { return kind().hasAny(any); }
  bool inFormatEvent() const;
  // The design's format and border, to be changed.
  RDReportObjectFormat& designFormat();
  RDAdornmentType& designBorder();
  bool holdsDesignFormulas() const;  // in one of these two

  RDAdornmentType& changedBorder();  // The border to change: the design's, or in a format event a copy.
  // Draws in the font of new texts.
  bool drawCentred(QMDrawContext&, std::string_view, Rect, std::optional<Color>) const;
  // Call it when the shown field goes. The object is deleted by the time this returns.
  void leaveWith(FieldReference& shown);
  void announceNewContent();
  Size designSize() const { return size_.design(); }
  virtual bool fontMayChangeLayout() const;  // True if the font's size or face has a formula.
  // The object's record in formatted pages: its bounds, then what `more` writes.
  ErrorCode writeBoundsRecord(QMTSLVStream&, const std::function<ErrorCode()>& more);

  // Reads the description of a field of any report, and finds or makes that field in its own.
  ErrorCode readDescribedField(QMArchive&, FieldReference&);

  // What stands inside the kind's record; the base's is record 158. An override calls its base first.
  virtual ErrorCode SaveFields(QMTSLVStream&);
  virtual ErrorCode LoadFromStream(QMTSLVStream&);
  // What follows that record, up to the end mark; the base's are container, object format and border.
  virtual ErrorCode SaveParts(QMTSLVStream&);
  virtual ErrorCode LoadParts(QMTSLVStream&, RDSection*);

  std::string GetDefaultNamePrefix() const override { return GetKindName(); }
  uint16_t GetNameKind() const override { return GetKind(); }
  Kept<QMProxy> CreateProxy() override;

 private:
  void raise(std::initializer_list<int32_t> dispatchIds);
  void detachWhere(const std::function<bool(const RDGuidelineConnection&)>&);
  std::string xmlKindWord();
  const char* formattedXmlName() const;

  std::unique_ptr<RDContainerRef> container_;
  QMPtrArray<RDGuidelineConnection> connections_;
  std::optional<Point> eventPosition_;
  Overridable<Size> size_;
  SharedFormat<RDReportObjectFormat> format_;
  SharedFormat<RDAdornmentType> border_;
  std::unique_ptr<RDReportObjectFormat> eventFormat_;
  std::unique_ptr<RDAdornmentType> eventBorder_;
  mutable std::unique_ptr<RDXmlTag> xmlTag_;  // null until somebody asks for it
};

// Makes the kinds that lie in other folders: cross-tabs, OLAP grids, charts and maps.
ErrorCode createGridOrAnalysisObject(uint16_t recordTag, std::unique_ptr<RDReportObject>&);
// The next two functions bring the font object of a field's or a text's proxy up to date, or end it. They are
// called only for objects that have a proxy.
void refreshFontObject(RDReportObject&);
void releaseFontObject(RDReportObject&);

// Makes the classes of objects known to archives and the clipboard. Called once, at start.
void registerObjectClasses();

}  // namespace vr
