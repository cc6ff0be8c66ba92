// One band of an area, with the objects that stand in it. Lengths are twips.
//
// Height and options that a client sets in the format event replace the design's for one printing.
//
//   start { 140 { height, has ruler, objects, name, XML tag, XML flag } }   157   255   objects   [ruler] end
#pragma once
#include "report/bands/bands.h"
#include "report/formats/section_options.h"
#include "report/named_object.h"
#include "report/objects/overridable.h"
#include "report/objects/xml_tag.h"

namespace vr {

class DataObject;
class DSRecordReader;
class RDArea;
class RDDrawingObject;
class RDFieldObject;
class RDGuideline;
class RDHorizontalGuideline;
class RDTextObject;
class RDVerticalRulerDefinition;
struct ObjectLocation;
struct SummaryOperands;

enum class SectionState : int32_t { Design = 1, Formatting = 2, FormatEvent = 4 };

// An object of a section that undo keeps.
struct StoredSectionObject {
  std::shared_ptr<const DataObject> data;  // as on the clipboard
  Rect rect;
  bool endsHere = false;  // a line or a box that does not leave the section
};

struct GuidelineFilling {
  bool fill = false;   // Gaps are filled with new guidelines.
  bool refit = false;  // After filling, all guidelines get the spacing that they need.
};

class RDSection : public RDNamedObjectWithProxy {
 public:
  RDSection();  // Makes an empty object, to be filled by reading.
  // Makes a named section of the area's kind, which is not in the area's list yet.
  RDSection(RDArea&, uint16_t index);
  ~RDSection() override;
  std::unique_ptr<RDSection> CreateSection(uint16_t index) const;  // Makes another section for the same area.

  // ---- Where it stands
  const RDSectionIdentifier& GetIdentifier() const { return identifier_; }
  AreaKind GetAreaKind() const { return identifier_.kind; }
  bool IsHeader() const { return identifier_.header; }
  // A section that is taken out still knows its area, for as long as the area lives.
  RDArea* GetArea() const { return area_; }
  RDAreaPair* GetAreaPair() const;
  RDReportDefinition* GetReportDefinition() const;
  QMDocBase* GetDocument() const override;
  bool GetClassID(GUID&) const override;
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;
  bool CanInsertSummaryField() const;
  // The number is one that RDAreaPair::GetGroupNumber answers. In the innermost group, a chart of details can
  // only be for that group.
  bool CanInsertChart(VRGraphDataType, int16_t groupNumber) const;

  // In a group the first three end with its grouping: in the Long, Middle and Short RDGroupAreaPair::Wording.
  std::string GetDescription() const;
  std::string GetLongDescription() const;
  std::string GetShortDescription() const;
  std::string GetAbbreviation() const;
  static std::string MakeLetterSuffix(uint16_t index, bool capitals = false);  // a ... z, aa, ab ...
  RDXmlTag& GetXmlTag() { return xmlTag_; }
  const std::string& GetXmlTagName();  // Makes the name if there is none, and registers it.
  bool suppressXmlTags = false;

  // ---- Height and options: those in force
  int32_t GetHeight() const { return height_.get(); }
  void SetHeight(int32_t);      // tells nobody: SetSectionHeight does
  void GrowTo(int32_t height);  // through the report; a higher section stays as it is
  const RDSectionOptions& GetSectionOptions() const { return eventOptions_ ? *eventOptions_ : options_; }
  void SetSectionOptions(const RDSectionOptions&);
  RDSectionOptions& GetDesignOptions() { return options_; }
  // Neither the section nor its area is suppressed in the design. Formulas do not count.
  bool IsVisible() const;
  bool SuppressIfBlankValue() const { return options_->suppressIfBlank; }  // Nothing here calls it.
  void NotifyOptionsChanged();

  int32_t GetWidth() const;
  // What its objects and guidelines need; guidelines without objects count only if `allGuidelines` says so.
  int32_t GetMinimumHeight(bool allGuidelines = false) const;
  int32_t GetContentWidth() const;
  static int32_t GetObjectBottom(const RDReportObject&);

  // ---- Formatting
  SectionState GetState() const { return state_; }
  bool IsInFormatEvent() const { return state_ == SectionState::FormatEvent; }
  void EnterFormatting() { state_ = SectionState::Formatting; }
  void LeaveFormatting();
  void ClearTemporaries();
  bool HasEventLayout() const;  // Whether the event has changed its height, or how an object lies in it.
  void FireFormatEvent(DSRecordReader*);
  // Puts the section into the state FormatEvent while a client handles that event.
  class FormatEventScope {
   public:
    explicit FormatEventScope(RDSection&);
    FormatEventScope(const FormatEventScope&) = delete;
    ~FormatEventScope();

   private:
    RDSection& section_;
  };
  ErrorCode WriteFormattedName(QMTSLVStream&);

  // ---- Objects, in the order in which they are drawn. None of this tells the document.
  const QMOwnerArray<RDReportObject>& GetObjects() const { return objects_; }
  int32_t IndexOfObject(const RDReportObject*) const;  // Answers -1 if it is not there.
  RDReportObject& AddObject(std::unique_ptr<RDReportObject>);
  RDReportObject& InsertObject(std::unique_ptr<RDReportObject>, int32_t index);  // An index of -1 appends.
  // Answers null if the object is not here.
  std::unique_ptr<RDReportObject> RemoveObject(const RDReportObject&);
  // Answers the index that it got, which is the nearest possible; -1 if the object is not here.
  int32_t SetObjectIndex(const RDReportObject&, int32_t index);
  ErrorCode DeleteObject(RDReportObject&);
  ErrorCode DeleteChartObjects();
  // Lines and boxes that end here, wherever they begin. They enter and leave by themselves.
  const std::vector<RDDrawingObject*>& GetSpanningObjects() const { return spanning_; }
  void AddSpanningObject(RDDrawingObject&);
  void RemoveSpanningObject(RDDrawingObject&);

  int32_t CountSubreports() const;
  int32_t IndexOfChart(const RDReportObject&) const;  // among the charts; else 0. Only a test calls it.
  void CollectBoxes(std::vector<RDDrawingObject*>&) const;
  void CollectLines(std::vector<RDDrawingObject*>&) const;
  void CollectFieldDefinitions(std::vector<RDFieldDefinition*>&) const;
  void CollectSummaries(std::vector<RDFieldDefinition*>&) const;
  void VisitUsedFields(FieldCollector&, FieldWalk) const;
  // Whether a formula that an object shows assigns global or shared variables while pages are printed. With
  // `deep`, and within subreports, only shared ones count, but at any time.
  bool HasMarkedObject(bool deep = false) const;
  void InvalidateLayouts();
  void RefreshObjectLayouts();
  ErrorCode RefreshObjects();
  void AssignObjectNames();

  // Fills in all of the location but its section.
  bool FindElement(const RDReportObject&, ObjectLocation&) const;
  RDReportObject* GetElement(const ObjectLocation&) const;
  RDFieldObject* FindFieldObject(const RDFieldDefinition&) const;
  RDFieldObject* FindSummaryObject(const SummaryOperands&) const;  // `hierarchical` does not count.
  // One that shows a summary of this type as a percentage of the same in the base group.
  RDFieldObject* FindGroupSummaryObject(VRSummaryType, int16_t baseGroup) const;
  RDTextObject* FindTextObjectByText(std::string_view) const;
  RDTextObject* FindHeadingTextObject(const RDFieldDefinition&) const;

  // ---- Guidelines. The ruler comes with the first and goes with the last.
  RDVerticalRulerDefinition* GetRuler() const { return ruler_.get(); }
  int32_t GetGuidelineCount() const;
  int32_t IndexOfGuideline(const RDGuideline*) const;  // Answers -1 if it is not there.
  RDGuideline* GetGuideline(int32_t index) const;
  RDGuideline* GetGuidelineWithMostObjects() const;
  RDGuideline* GetFirstGuideline() const;
  RDGuideline* GetLastGuideline() const;
  RDGuideline* GetGuidelineByOrder(int32_t n) const;
  RDHorizontalGuideline& InsertGuideline(int32_t order);
  RDHorizontalGuideline& AddGuideline(int32_t position, bool attach);
  bool DeleteGuideline(RDGuideline&);
  void MoveGuideline(RDGuideline&, int32_t position);
  // With `all` the used ones go too. Otherwise it only works where objects are placed freely.
  void RemoveUnusedGuidelines(bool all);

  // Moves the objects whose tops lie below y. `byBaseline` compares the baselines of texts instead; `object`
  // then has the baseline that is given, since its font is changing. `connectedOnly` moves only texts on
  // guidelines.
  void MoveObjectsBelow(int32_t y, int32_t dy, bool byBaseline, bool connectedOnly,
                        const RDReportObject* object = nullptr, int32_t objectBaseline = 0);
  bool MoveGuidelinesBelow(int32_t y, int32_t dy);  // false: the section has no guidelines
  struct RemovedGuideline {
    int32_t index, position;
  };
  // Gives the section the height that its contents need. Guidelines below all objects go first, unless they
  // are to be kept; they are answered.
  std::vector<RemovedGuideline> FitToContents(bool keepGuidelines);
  void FillWithGuidelines(int32_t y, bool refit);
  void AttachObjectsToGuidelines(GuidelineFilling);
  // Keep the guidelines for undo, with what hangs on them. Loading replaces those that are there, and tells
  // nobody.
  ErrorCode StoreGuidelines(QMArchive&) const;
  ErrorCode LoadGuidelines(QMArchive&);

  // ---- Stored forms
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  static ErrorCode CreateFromStream(QMTSLVStream&, RDArea&, std::unique_ptr<RDSection>&);
  ErrorCode SerializeEx(QMArchive&) override;  // Reads the older form, which is never written.
  ErrorCode StoreToArchive(QMArchive&, std::vector<StoredSectionObject>&);
  static ErrorCode LoadFromArchive(QMArchive&, RDArea&, uint16_t index, std::span<const StoredSectionObject>,
                                   std::unique_ptr<RDSection>&);

 protected:
  std::string GetDefaultNamePrefix() const override;
  uint16_t GetNameKind() const override { return 9; }  // no ObjectKind has this number
  Kept<QMProxy> CreateProxy() override;

 private:
  friend class RDArea;  // places its sections
  void placeIn(RDArea&, uint16_t index);
  void setArea(RDArea*);
  std::string formatName(uint32_t textId) const;

  RDVerticalRulerDefinition& needRuler();
  void tellGuidelinesChanged();
  void requestHeight(int32_t);
  RDGuideline* addGuidelineBelow(int32_t position, int32_t limit);
  void fillGap(const RDGuideline& upper, const RDGuideline& lower);
  void fillAroundTexts(const RDGuideline* last);

  ErrorCode readRecords(QMTSLVStream&);
  ErrorCode restoreObject(const StoredSectionObject&);

  RDSectionIdentifier identifier_;
  RDArea* area_ = nullptr;
  SectionState state_ = SectionState::Design;
  bool hadFormatEvent_ = false;  // since its last ClearTemporaries
  Overridable<int32_t> height_;
  RDSectionOptions options_;
  std::unique_ptr<RDSectionOptions> eventOptions_;  // as a client has set them in the format event
  RDXmlTag xmlTag_;
  std::vector<RDDrawingObject*> spanning_;
  QMOwnerArray<RDReportObject> objects_;
  std::unique_ptr<RDVerticalRulerDefinition> ruler_;
};

}  // namespace vr
