// What formatted objects need of the stream into which a page is written. They first register what they
// share, and then refer to it by its index; that of something unknown is -1.
#pragma once
#include "framework/objects/record_stream.h"
#include "report/text/paragraph.h"
#include "values/field_type.h"

namespace vr {

class PFFormattedObject;
class PFFormattedPage;
class RDReportDefinition;
struct RDAdornmentTypeInstance;
struct RDFieldFormatInstance;
struct RDReportObjectFormatInstance;

// How a line of a grid looks.
struct GridLineFormat {
  uint16_t style = 0;  // a VRLineStyle
  Color colour{};
  bool operator==(const GridLineFormat&) const = default;
};

// An object that shows another report in its place. That report's page follows the one on which it stands.
class SubreportOnPage {
 public:
  virtual RDReportDefinition& GetSubreportOnPage() const = 0;
  virtual PFFormattedPage* GetPageOfSubreport() const = 0;  // null if nothing of it is shown

 protected:
  ~SubreportOnPage() = default;
};

class PageContentWriter : public QMTSLVStream, public PageFontTable {
 public:
  explicit PageContentWriter(QMFileBase* file) : QMTSLVStream(file, kPageRecordVersion) {}

  bool keepsTexts = false;  // A text that is cut on the page is written whole, each paragraph on one line.

  virtual bool HasValueFormatOption(VRValueFormatType) const = 0;

  // Null is ignored. The objects keep these alive until the page is written.
  virtual void AddFont(const RDFontColourInstance*) = 0;
  // Objects may share a format; each has a record of its own all the same.
  virtual void AddFieldFormat(const RDReportObject&, const RDFieldFormatInstance*) = 0;
  virtual void AddObjectFormat(const RDReportObjectFormatInstance*) = 0;
  virtual void AddBorder(const RDAdornmentTypeInstance*) = 0;
  virtual void AddReportObject(RDReportObject&) = 0;
  virtual int16_t AddGridLines(
      const GridLineFormat&) = 0;                         // Answers its index, also when it is known already.
  virtual void AddPicture(PFFormattedObject&) = 0;        // Writes a drawing of the object, as a bitmap.
  virtual void AddSubreportObject(SubreportOnPage&) = 0;  // and what its page needs; not for one on demand

  virtual int16_t GetFieldFormatIndex(const RDReportObject&, const RDFieldFormatInstance*) = 0;
  virtual int16_t GetObjectFormatIndex(const RDReportObjectFormatInstance*) = 0;
  virtual int16_t GetBorderIndex(const RDAdornmentTypeInstance*) = 0;
  virtual int16_t GetReportObjectIndex(const RDReportObject&) = 0;
  virtual int16_t GetPictureIndex(const PFFormattedObject&) = 0;  // In a record, 32767 stands for none.
  virtual int16_t GetSubreportObjectIndex(const SubreportOnPage&) = 0;

  virtual ErrorCode WriteValue(FieldType, const void* bytes) = 0;
};

}  // namespace vr
