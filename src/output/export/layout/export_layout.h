// Describes a report to an export library, in the records of layout_api.h, and finds the report's objects
// behind them. The records live as long as the layout.
//
//   ExportLayout layout({.interfaceVersion = library.GetVersion()});
//   const ExportReportInfo* info;
//   if (auto e = layout.Build(document, path, info)) return e;    // info goes to KOMInitExportFormat
//   layout.Find(record).GetField()                                // in a callback
#pragma once
#include <unordered_map>

#include "engine/grids/axis.h"
#include "output/export/export_api.h"
#include "output/export/layout/record_arena.h"
#include "platform/base/error.h"
#include "values/field_type.h"

namespace vr {

class RDArea;
class RDFieldDefinition;
class RDFieldElement;
class RDFieldFormat;
class RDFontColour;
class RDGridObject;
class RDParagraphElement;
class RDReportDefinition;
class RDReportDocument;
class RDReportObject;
class RDSection;
class RDTextObject;
class RDXmlTag;
struct ExportGridGroupInfo;
struct ExportGridPlace;
struct SectionLayoutRecord;

struct ExportLayoutSettings {
  uint16_t interfaceVersion = kExportVersion800;  // of the library
  bool leftToRight = false;                       // ExportFormatInfo::leftToRight
  bool isXml = false;           // Records have XML names, which the document must have prepared.
  uint16_t drillDownLevel = 0;  // of the group that is exported; 0: the whole report
};

// What a record describes. All is null for one that is not the layout's.
struct ExportSource {
  RDReportObject* object = nullptr;   // of an embedded field: the text around it
  RDFieldElement* element = nullptr;  // an embedded field
  RDSection* section = nullptr;
  RDArea* area = nullptr;                  // Sections and objects leave it null.
  const ExportGridPlace* place = nullptr;  // of an object in a grid whose formulas may ask for it

  // The field that is embedded, or else that of the object. Null where there is none.
  RDFieldDefinition* GetField() const;
  const RDFieldFormat* GetFieldFormat() const;
  const RDFontColour* GetFontColour() const;
};

class ExportLayout {
 public:
  explicit ExportLayout(const ExportLayoutSettings& settings = {}) : settings_(settings) {}
  ExportLayout(const ExportLayout&) = delete;

  const ExportLayoutSettings& GetSettings() const { return settings_; }
  // Describes the report with its subreports. The path may be empty.
  ErrorCode Build(RDReportDocument&, const std::string& reportFileName, const ExportReportInfo*&);
  ExportSource Find(const void* record) const;

  // Describes a text by itself, such as one made of a memo. Call Clear before the next one.
  const ExportTextInfo* DescribeText(RDTextObject&);
  // The same for an object in a cell or a heading of a grid. The background is that of its row or column.
  const ExportReportObjectInfo* DescribeInGrid(RDReportObject&, Color background, const ExportGridPlace*);
  // The same for a text in the heading of an OLAP grid, which says something else for each record.
  const ExportReportObjectInfo* DescribeHeadingText(RDTextObject&, std::string_view shown);
  const ExportObjectInfo* DescribeInOlderGrid(RDReportObject& object) { return describePageObject(object); }
  void Clear();

  // The only grid of which a library before version 0x500 hears; null if there is none, or for a newer one.
  RDGridObject* GetGridOfDetails() const { return gridOfDetails_; }

  // Brings the options of an area or of one of its sections into line with the view that is exported.
  // Subreports are always shown whole.
  void AdjustToView(ExportSectionFormat&, const RDArea&, bool wholeArea) const;

 private:
  template <class T>
  T& make(const ExportSource& source) {
    T& record = arena_.Make<T>();
    sources_.emplace(&record, source);
    return record;
  }
  uint16_t viewLevelOf(const RDArea&) const;
  const ExportReportInfo* describeReport(RDReportDocument&, std::string_view fileName);
  const ExportColumnsInfo* describeColumns(const SectionLayoutRecord&);
  const ExportAreaInfo* describeArea(RDArea&);
  const ExportSectionInfo* describeSection(RDSection&);
  const ExportSectionFormat* describeOptions(const RDArea&, const RDSection* = nullptr);
  const ExportGroupInfo* describeGroup(const RDArea&);
  const ExportDetailsInfo* describeDetails(const RDArea&);
  const ExportXmlName* describeXmlTag(const RDXmlTag&);
  void resolveXmlSources();

  // ---- Objects and fields (object_records.cpp)
  ExportReportObjectInfo& describeObject(RDReportObject&);
  const ExportRecord* describeKind(RDReportObject&, ExportObjectKind);
  const ExportFieldInfo* describeField(const RDFieldDefinition*);
  const ExportFieldObject* describeFieldObject(const ExportSource&);
  const ExportTextElement* describeElement(RDTextObject&, RDParagraphElement&);
  const ExportPoint* describePoint(const RDReportObject&, const RDSection*);

  // ---- Grids (grid_records.cpp)
  const ExportGridObject* describeGrid(RDGridObject&);
  ExportList<ExportGridGroupInfo> describeGridGroups(const RDGridObject&, Axis);
  static RDGridObject* findGridOfDetails(const RDReportDefinition&);

  // ---- Lines, for libraries before version 0x500 (line_records.cpp)
  const ExportSectionBlock* describeBlock(RDArea&);
  void addEmptyPageBlocks(std::vector<const ExportSectionBlock*>&);
  ExportAreaKind blockKindOf(const RDArea&);
  void addLines(const RDSection&, std::vector<const ExportLine*>&);
  void addPictures(const RDSection&, int32_t top, std::vector<const ExportPictureInfo*>&);
  const ExportObjectInfo* describePageObject(RDReportObject&);
  const ExportFieldInfo* describeTextAsField(const RDTextObject&);
  const ExportFieldInfo* describeShownText(std::string_view, uint32_t length);

  ExportLayoutSettings settings_;
  const RDReportDefinition* viewed_ = nullptr;  // the report that was built, without its subreports
  RDGridObject* gridOfDetails_ = nullptr;
  RecordArena arena_;
  std::unordered_map<const void*, ExportSource> sources_;
  std::unordered_map<const RDFieldDefinition*, const ExportFieldInfo*> fields_;
  std::unordered_map<const RDReportObject*, const ExportReportObjectInfo*> objects_;
  struct XmlSource {
    ExportXmlPart* part;
    const RDReportObject* object;
  };
  std::vector<XmlSource> xmlSources_;  // until all objects have their records
  bool hasReportFooter_ = false;
};

ExportValueType ExportTypeOf(FieldType);

}  // namespace vr
