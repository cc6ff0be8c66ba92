// Takes a report through its sections as its pages would, from the records that the engine sends: the report
// header and the page header once, then for each record the headers of the groups that begin, its details,
// and the footers of those that end. Page footers are left out. Without records, groups and details come
// once, as they do on pages, for their formulas, texts and subreports.
#pragma once
#include <vector>

#include "plugins/export/common/format_library.h"

namespace vr {

bool showsObject(const ExportJobInfo&, const ExportReportObjectInfo&);  // for the current record

class RecordJob : public FormatJob {
 public:
  void record(const ExportRecordInfo&) final;
  void finish() override;  // Shows what the last record did not bring.
  uint32_t shownPageNumber() final { return page_; }

 protected:
  explicit RecordJob(const ExportReportInfo& report) : report_(report) {}

  // The section shows for the current record, and the callbacks answer for it.
  virtual void showSection(const ExportAreaInfo&, const ExportSectionInfo&) = 0;
  // Called around the header of a group and its footer. The outermost group has level 1.
  virtual void beginGroup(uint32_t /*level*/) {}
  virtual void endGroup(uint32_t /*level*/) {}
  // Called around the sections of an area, each time that the area comes.
  virtual void beginArea(const ExportAreaInfo&) {}
  virtual void endArea(const ExportAreaInfo&) {}
  virtual bool showsWithoutRecords(const ExportSectionInfo&);  // those with anything that needs none

  const ExportReportInfo& report() const { return report_; }
  bool shows(const ExportReportObjectInfo& object) const { return showsObject(job(), object); }
  // The value of a field or a text for the current record. RTF and HTML come without their marks, as pages
  // show them. It holds until the next call.
  const ExportValue& valueOf(const ExportReportObjectInfo&);
  // The part gets the records of the subreport for the current one.
  void exportSubreport(const ExportReportObjectInfo&, RecordJob& part) const;

 private:
  void begin();
  bool showAreas(ExportAreaKind, uint32_t level = 0);  // Answers whether any section was shown.
  bool isShown(const ExportAreaInfo&, const ExportSectionInfo&) const;

  const ExportReportInfo& report_;
  uint32_t openGroups_ = 0, page_ = 1;
  bool isBegun_ = false, isEnded_ = false;
  bool isWithoutRecords_ = false;  // while groups and details come all the same
  ExportValue withoutMarks_{};
};

inline bool isVisible(const ExportSectionFormat& format) {
  return format.shown.value && format.shownForDrillDown.value;
}
inline bool hasFormula(const ExportSectionFormat& format) {  // one that decides whether the section is shown
  return format.shown.formula || format.shownForDrillDown.formula;
}
inline bool mayChange(const ExportSectionFormat& format) {
  return hasFormula(format) || format.changedByClient;
}
// Whether the section is shown for some records at least.
inline bool mayShow(const ExportSectionFormat& format) {
  return isVisible(format) || mayChange(format);
}
inline bool mayChange(const ExportObjectFormat& format) {
  return format.shown.formula || format.changedByClient;
}
inline bool mayShow(const ExportReportObjectInfo& object) {
  return object.format->shown.value || mayChange(*object.format);
}

uint32_t innermostGroup(const ExportReportInfo&);  // 0: there is none
// Null for a field that is not the name of a group.
const ExportGroupInfo* groupNamedBy(const ExportFieldInfo&, const ExportReportInfo&);
// What stands over a column of the field. The name of a group is called as the field that makes the groups.
const char* headingOf(const ExportFieldInfo&, const ExportReportInfo&);

bool isEmptyText(const ExportReportObjectInfo&);  // as it may be drawn as a coloured band

// The objects of a section as they are read: line by line, and each line from the left. Drawn lines and boxes
// are left out.
std::vector<std::vector<const ExportReportObjectInfo*>> linesOf(const ExportSectionInfo&);

}  // namespace vr
