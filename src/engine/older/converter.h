// Makes a current report of one from before version 5. A converter lives for one import. What it makes
// belongs to the report at once, and a failure leaves what was made before it. records.h has the format.
//
// All of this reads what strangers have written: a count is only a reason to read one record more, and each
// number is checked before it is an index, a size or an enumerator. A damaged record answers
// error::invalidTlvRecord.
#pragma once
#include <deque>
#include <optional>

#include "engine/older/records.h"
#include "framework/base/progress_listener.h"
#include "platform/com/com_ptr.h"
#include "platform/storage/storage.h"
#include "values/field_type.h"

namespace vr {
namespace older {
struct DrawingEnd;
}

class DBDatabaseDefinition;
class Printer;
class RDArea;
class RDAreaPair;
class RDChartObject;
class RDCrossTabObject;
class RDDatabaseFieldDefinition;
class RDFieldDefinition;
class RDFormulaFieldDefinition;
class RDGraphicObject;
class RDGroupAreaPair;
class RDGroupOptions;
class RDReportDefinition;
class RDReportDocument;
class SROldFormatRecordReader;
struct DrawingSpan;

class RDLegacyReportConverter : public QMObject {
 public:
  // Importing a report that is not of the older format answers error::notOlderReport and changes nothing.
  static ErrorCode ImportFile(RDReportDocument&, const std::string& path, bool withoutSavedData);
  static ErrorCode ImportStorage(RDReportDocument&, IStorage&, bool withoutSavedData);
  struct Source {
    std::string path;          // empty for a host's storage
    ComPtr<IStorage> storage;  // null for a plain file
    uint64_t size = 0;         // by which the progress of saved data is measured; 0 when it is unknown
  };
  // After a failure the document has no report definition.
  static ErrorCode Import(RDReportDocument&, QMTLVFile&, const Source&, bool withoutSavedData);

  // The document must have a fresh definition.
  RDLegacyReportConverter(RDReportDocument&, IStorage*);
  ~RDLegacyReportConverter() override;
  ErrorCode Convert(QMTLVFile&, uint64_t totalSize, bool withoutSavedData);

 private:
  // ---- The file as a whole (converter.cpp)
  ErrorCode readFrame(QMTLVFile&);
  ErrorCode readDatabase(QMTLVFile&, std::unique_ptr<DBDatabaseDefinition>&);
  static std::unique_ptr<Printer> readPrinter(QMTLVFile&);
  ErrorCode readEnd(QMTLVFile&);
  bool isBefore(uint16_t major) const { return header_.version.major < major; }

  // ---- Fields, formulas and sorts (fields.cpp)
  // Both answers may stay as they were: a record of an unknown kind is no field, and no error. A field that
  // nothing uses yet stays in the field manager until the report is loaded.
  ErrorCode ReadFieldReference(QMTLVFile&, RDFieldDefinition*& field, std::string& name);
  // Reads a field's record without its header, which tells the place.
  ErrorCode readFieldRecord(QMTLVFile&, older::SavedPlace, RDFieldDefinition*& field, std::string& name);
  ErrorCode findDatabaseField(uint16_t tag, std::string_view key, RDDatabaseFieldDefinition*&);
  ErrorCode readSummary(QMTLVFile&, std::string_view data, RDFieldDefinition*&);
  ErrorCode makeParameter(std::string_view data, RDFieldDefinition*&);
  ErrorCode makeFormulas(QMTLVFile&, uint16_t count);
  ErrorCode readFormula(QMTLVFile&);
  ErrorCode ReadFormulas(QMTLVFile&);
  ErrorCode ReadSelectionFormula(QMTLVFile&, uint16_t tag, std::string& text);
  ErrorCode ReadSortFields(QMTLVFile&, uint16_t count, bool recordSort);
  ErrorCode ReadFieldList(QMTLVFile&, uint16_t count);
  void OrderGroupSortFields();  // by their groups
  ErrorCode ReadMultiColumnLayout(QMTLVFile&);

  // ---- Groups and sections (bands.cpp)
  // Where the numbering of the older designer has a section: summaries and drawing objects name one.
  struct Band {
    RDAreaPair* pair;
    bool header;
    bool isLast;  // the report's last section, which may follow another one in the report footer
  };
  std::optional<Band> findBand(uint16_t number) const;
  // The section in which its lines begin; null if there is none.
  RDSection* findSection(uint16_t number) const;
  ErrorCode CreateGroups(uint16_t count);
  ErrorCode ReadGroups(QMTLVFile&, uint16_t count);
  ErrorCode readGroup(QMTLVFile&, RDGroupAreaPair&);
  ErrorCode readGroupOrder(QMTLVFile&, uint16_t namedGroups, RDGroupOptions&);
  ErrorCode ReadSection(QMTLVFile&);
  ErrorCode readSectionInto(QMTLVFile&, RDSection&);  // for the section record of a cross-tab
  ErrorCode fillArea(QMTLVFile&, const older::SectionRecord&, RDArea&);
  static RDSection& addSection(RDArea&, int32_t index);
  bool hasReportHeader() const;
  static void applyOptions(const older::SectionOptions&, RDSection&);
  // Applies options to the area's sections from `first` on, which were one section.
  static void applyToLines(const older::SectionOptions&, RDArea&, int32_t first);
  void FixReportAreas();
  void FixPageAreas();

  // ---- Lines (lines.cpp)
  // Null if the section has none, or is not that in which its lines begin.
  const std::vector<older::LinePlace>* findLines(const RDSection&) const;
  // After a line that can grow, a new section begins. `last` becomes that of the last line.
  ErrorCode layLines(QMTLVFile&, const older::SectionRecord&, bool maySplit, RDSection& first,
                     RDSection*& last);
  // Each line gets a section, which is left out when it is blank.
  ErrorCode layLinesSingly(QMTLVFile&, const older::SectionRecord&, RDSection& first);
  // `y` is where the line begins, and then where it ends.
  ErrorCode ReadLine(QMTLVFile&, RDSection&, int32_t& y, bool& grows);

  // ---- What stands in a line (text_runs.cpp, field_elements.cpp)
  // These append their objects to the section, with their top at y, and raise or fill in what they tell.
  ErrorCode ReadTextRuns(QMTLVFile&, uint16_t count, RDSection&, int32_t y, older::LineLook&);
  ErrorCode ReadFieldElements(QMTLVFile&, uint16_t count, RDSection&, int32_t y, older::LineLook&);
  ErrorCode readFieldElement(QMTLVFile&, uint16_t tag, RDSection&, int32_t y, older::LineLook&);

  // ---- Other objects (attached_objects.cpp, charts.cpp, drawing_objects.cpp, cross_tab.cpp)
  ErrorCode ReadAttachedObjects(QMTLVFile&, uint16_t count, RDSection&);
  // The description is the data of the kind's first record.
  ErrorCode ReadPicture(QMTLVFile&, std::string_view description, RDSection&,
                        std::unique_ptr<RDGraphicObject>&);
  ErrorCode ReadOleObject(QMTLVFile&, std::string_view description, RDSection&,
                          std::unique_ptr<RDGraphicObject>&);
  ErrorCode ReadBinaryField(QMTLVFile&, std::string_view description, RDSection&,
                            std::unique_ptr<RDGraphicObject>&);
  ErrorCode ReadChart(QMTLVFile&, std::string_view description, RDSection&,
                      std::unique_ptr<RDGraphicObject>&);
  // Where an end of a drawing object lies now, and whether at the bottom of the last line.
  ErrorCode findEnd(const older::DrawingEnd&, RDSection*&, int32_t& y, bool& atBottom) const;
  ErrorCode findSpan(const older::DrawingEnd& start, const older::DrawingEnd& end, DrawingSpan&) const;
  ErrorCode ReadLines(QMTLVFile&, uint16_t count);
  ErrorCode ReadBoxes(QMTLVFile&, uint16_t count);
  void FitDrawingObjects();
  ErrorCode ReadCrossTab(QMTLVFile&);
  ErrorCode readCrossTabFields(QMTLVFile&, RDCrossTabObject&, uint16_t columns, uint16_t rows);
  ErrorCode readOlderCells(QMTLVFile&, RDCrossTabObject&, uint16_t columns, uint16_t rows);
  ErrorCode readCell(QMTLVFile&, RDSection&);
  ErrorCode FinishCrossTab();
  ErrorCode FinishCharts();

  // ---- Saved data (saved_data.cpp)
  void createSavedData();  // from the header
  // Saved fields and formulas are added only if there are saved data. The first function is for each field
  // that the saved records have, the second for each formula that was evaluated before reading, with its type
  // and length as the file has them.
  void addSavedField(RDDatabaseFieldDefinition&, older::SavedPlace);
  void addSavedFormula(RDFormulaFieldDefinition&, FieldType, uint16_t length);
  ErrorCode ReadSavedData(QMTLVFile&, uint64_t totalSize);
  // Call it once the report is complete. Data that do not suit it are dropped.
  ErrorCode attachSavedData();

  RDReportDocument& document_;
  RDReportDefinition& report_;
  ComPtr<IStorage> storage_;  // null for a plain file
  older::ReportHeader header_;
  ProgressListener progress_;

  std::unique_ptr<SROldFormatRecordReader> savedData_;  // null without saved data, or when nobody wants them

  struct SectionLines {
    RDSection* first;
    std::vector<older::LinePlace> lines;
  };
  std::deque<SectionLines> lines_;
  bool hasReportFooter_ = false;      // Whether a section of that kind was met.
  RDSection* lastSection_ = nullptr;  // the report's, when the report footer has others before it

  // Made for a cross-tab that takes the place of a section, of which the cross-tab is the first object. It
  // never becomes a part of the report.
  std::unique_ptr<RDSection> crossTabSection_;
  struct ImportedChart {
    RDChartObject* object;
    uint16_t arrangement;  // a GridLayout, for a chart that shows a cross-tab
    bool isSubdivided;
  };
  std::vector<ImportedChart> charts_;
};

}  // namespace vr
