// One formatted page as bytes, with everything that is needed to show it without its report: for viewers and
// for libraries of export formats. The reader is page_reader_api.h. All numbers are big-endian.
//
//   1
//     82 81         options of the report, its printer
//     14 13 15 87   each distinct object format, font, border and grid line
//     16 ... 17     each field format
//   2
//   3               the count of the report's pictures
//   7 ... 8         the report's objects as they are designed; those on the page refer to them by their index
//   74 76 ... 75    the groups whose headers and footers are on the page
//   89 91 ... 90    the names of its sections
//   9               the page's size, margins and number
//   67 68           its lines and boxes
//   46 ... 47       each section, with its objects
//   10 4
//   5               each subreport on the page: the count of its pictures
//     7 ... 8
//     11 ... 12     its page, once for each object that shows it: lines, boxes, sections
//   6
//   70 72 ... 71    the pictures of the report, then of each subreport
//   0
//
// Use a new stream for each page: it points into the page until all is written.
#pragma once
#include <map>
#include <memory>

#include "output/content/option_table.h"
#include "output/content/shared_tables.h"
#include "output/formatting/objects/page_content_writer.h"
#include "values/record_position.h"

namespace vr {

class RDSection;

class PFPageContentStream : public PageContentWriter {
 public:
  explicit PFPageContentStream(QMFileBase*);
  ~PFPageContentStream() override;
  static std::unique_ptr<PFPageContentStream> Create(QMFileBase*);  // the same; nothing here calls it

  // ---- Options, set before the page is written
  void CopyOptions(const PFOptionTable& from) { options_.Add(from); }
  void SetOption(PageOption key, uint32_t value) { options_.Set(key, value); }
  uint32_t GetOption(PageOption key) const { return options_.Get(key); }
  bool HasValueFormatOption(VRValueFormatType option) const override {
    return GetOption(PageOption::ValueFormats) & uint32_t(option);
  }
  // Pictures are drawn larger by this: from 1:1 to less than 12.6. Others count as 1:1.
  struct Zoom {
    uint16_t numerator = 1, denominator = 1;
  };
  Zoom pictureZoom;
  // Options that mean what they mean in ExportPageOptions.
  bool keepsVectors = false, keepsPictures = false;

  // ---- What the page uses
  void AddFont(const RDFontColourInstance* font) override { fonts_.Add(font); }
  void AddFieldFormat(const RDReportObject&, const RDFieldFormatInstance*) override;
  void AddObjectFormat(const RDReportObjectFormatInstance* format) override { objectFormats_.Add(format); }
  void AddBorder(const RDAdornmentTypeInstance* border) override { borders_.Add(border); }
  void AddReportObject(RDReportObject&) override;
  void AddPicture(PFFormattedObject&) override;
  void AddSubreportObject(SubreportOnPage&) override;
  void AddSection(RDSection&);
  int16_t AddGridLines(const GridLineFormat&) override;
  void AddGroupPathItem(const RDSection&, const GroupPath&, std::string name);

  // ---- Indexes; -1 for what was not added
  int16_t LookupObjectIndex(const RDFontColourInstance& font) override { return fonts_.GetIndex(&font); }
  int16_t GetFieldFormatIndex(const RDReportObject&, const RDFieldFormatInstance*) override;
  int16_t GetObjectFormatIndex(const RDReportObjectFormatInstance* format) override {
    return objectFormats_.GetIndex(format);
  }
  int16_t GetBorderIndex(const RDAdornmentTypeInstance* border) override { return borders_.GetIndex(border); }
  int16_t GetReportObjectIndex(const RDReportObject&) override;
  int16_t GetPictureIndex(const PFFormattedObject&) override;
  int16_t GetSubreportObjectIndex(const SubreportOnPage&) override;
  int16_t GetSectionIndex(const RDSection&) const;
  int16_t GetGroupPathIndex(const GroupPath&) const;
  uint16_t GetPictureCount(const RDReportDefinition&) const;
  uint16_t GetSubreportObjectCount() const { return uint16_t(subreports_.size()); }

  // ---- Writing, in the order of the stream. PFFormattedPage::Save calls them.
  void BeginPage(RDReportDefinition& report, bool withPlaceHolders);
  bool IsWithinPage() const { return withinPage_; }  // The page of a subreport is being written.
  bool HasPlaceHolders() const { return withPlaceHolders_; }
  ErrorCode WriteHeader();  // with the definitions of the report's objects, groups and sections
  ErrorCode WriteSubreportPages();
  ErrorCode WritePictures();
  ErrorCode WriteMark(uint16_t tag);  // a record without a value
  template <class Write>
  ErrorCode WriteRecord(uint16_t tag, int lengthSize, Write write) {
    if (auto e = BeginRecord(tag, DefaultVersion, lengthSize)) return e;
    if (auto e = write()) return e;
    return EndRecord();
  }
  ErrorCode WriteValue(FieldType, const void* bytes) override;

 private:
  struct GroupItem {
    GroupPath path;
    std::string name;
  };
  ErrorCode writeTables();
  ErrorCode writeReportOptions();
  ErrorCode writePrinter();
  ErrorCode writeReportObjects(const RDReportDefinition&);
  ErrorCode writePictures(const RDReportDefinition&, uint16_t group);

  RDReportDefinition* report_ = nullptr;
  PFOptionTable options_;
  DistinctTable<RDFontColourInstance> fonts_;
  std::vector<const RDFieldFormatInstance*> fieldFormats_;
  std::map<std::pair<const RDReportObject*, const RDFieldFormatInstance*>, int16_t> fieldFormatIndexes_;
  DistinctTable<RDReportObjectFormatInstance> objectFormats_;
  DistinctTable<RDAdornmentTypeInstance> borders_;
  std::vector<GridLineFormat> gridLines_;
  std::vector<GroupItem> groups_;
  ByReport<RDReportObject> objects_;
  ByReport<RDSection> sections_;
  ByReport<PFFormattedObject> pictures_;
  std::vector<SubreportOnPage*> subreports_;  // those of one report stand together
  bool withinPage_ = false, withPlaceHolders_ = false;
};

}  // namespace vr
