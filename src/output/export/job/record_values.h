// What the callbacks of export libraries ask of the record at which a reader stands: values, their texts, and
// the formats of objects with their conditional formulas evaluated.
//
// Each operation answers an ExportCode: kExportWrongObject also for a value that cannot be formatted, and
// kExportNoMemory for any other failure of the engine. What it lends is good until the same operation is
// called again. An int32_t without a name is reserved (ExportJobInfo).
#pragma once
#include <unordered_map>

#include "engine/totals/record_field.h"
#include "output/content/page_content_stream.h"
#include "output/export/job/text_values.h"
#include "output/export/layout/resolved_formats.h"
#include "output/formatting/layouts.h"
#include "report/sources/record_reader.h"
#include "values/format.h"

namespace vr {

class PushedSections;
class QMDrawContext;

// Exported files are printed too, so pictures are drawn three times as large as for the screen.
inline constexpr PFPageContentStream::Zoom kExportPictureZoom{3, 1};

class ExportRecordValues {
 public:
  using Object = const ExportRecord*;

  // `sections` are those that the library works on, if it does so with this reader.
  ExportRecordValues(const ExportLayout&, DSRecordReader&, QMDrawContext& measuring,
                     const PushedSections* sections = nullptr);

  // ---- Values. A text object has its text, an embedded field a value of its own.
  int32_t GetValue(Object o, const ExportValue** value, ExportValueType* type) {
    return lendValue(o, value_, value, type);
  }
  int32_t GetElementValue(Object o, const ExportValue** value, ExportValueType* type) {
    return lendValue(o, elementValue_, value, type);
  }
  int32_t FormatValue(Object, const ExportPageValueFormat*, int32_t, const ExportValue*,
                      const ExportValueFormat**);
  int32_t FormatElementValue(Object, const ExportFieldValueFormat*, int32_t, const ExportValue*,
                             const ExportValueFormat**);
  int32_t GetFormattedValue(Object o, const ExportValueFormat** format, ExportValueType* type) {
    return lendFormattedValue(o, formatted_, format, type);
  }
  int32_t GetFormattedElementValue(Object o, const ExportValueFormat** format, ExportValueType* type) {
    return lendFormattedValue(o, formattedElement_, format, type);
  }
  int32_t RepeatsLast(Object, int32_t* repeats);
  // Lends a PNG, JPEG, BMP or TIFF file. Its length is 0 if the record has no picture.
  int32_t GetPicture(Object o, const ExportPicture** picture) { return lendPicture(o, picture_, picture); }
  int32_t GetElementPicture(Object, const ExportPicture**);  // tells the document of a failure
  int32_t GetSubreportName(Object, const char**);
  int32_t GetTextObjectContent(Object, const ExportTextInfo**, ExportValueType*);
  int32_t GetTextObjectLines(Object, const ExportTextLayout**);

  // ---- Grids. Their objects are known until the next grid replaces them, or null.
  void SetGridObjects(const ExportLayout*);
  ErrorCode GetTextInGrid(Object, DSDataValue&, std::string& text);  // the value as the object shows it

  // ---- Formats
  int32_t GetFontColour(Object, const ExportFontInfo**);
  int32_t GetBorderFormat(Object, const ExportBorderInfo**);
  int32_t GetFieldFormat(Object, int32_t, const ExportFieldFormatSet**);
  int32_t GetObjectFormat(Object, const ExportObjectFormat**);
  int32_t GetSectionFormat(Object, const ExportSectionFormat**);  // of an area, a section, or an object's

 private:
  // What is the same for all records.
  struct Shown {
    ExportSource source;
    RDFieldDefinition* field = nullptr;
    RecordField inRecord;  // the field, if it lies in the records
    FieldType type{};
    ExportValueType exportType{};
    bool hasValue = false, isPageCount = false;
    std::shared_ptr<const RDFieldFormatInstance> plainFormat;  // null if it has formulas
    mutable std::optional<uint32_t> firstRecord;               // that had a value to format
  };
  struct LentValue {
    const Shown* of = nullptr;
    ExportValue record{};
    RecordValue value;
    std::string text;
    // Whether the value is a text, of a field of any type; see ReadShownValue.
    bool isText() const { return value.holder && !value.holder->GetField(); }
  };
  struct LentFormat {
    ExportValueFormat record{};
    FLValueFormat value;
    std::string text;
    std::shared_ptr<const RDFieldFormatInstance> format;
  };
  struct LentFormattedValue {
    LentValue value;
    LentFormat format;
  };
  struct LentPicture {
    ExportPicture record{};
    Ref<DSDataValue> value;
    std::string drawn;
  };

  const Shown* find(const void* record);
  const Shown* findWithValue(const void* record);
  ErrorCode readField(const Shown&, RecordValue&);
  ErrorCode writeRanges(const Shown&, Ref<DSDataValue>&);
  ErrorCode readValue(const Shown&, LentValue&);
  ErrorCode readText(RDTextObject&, std::string&);
  ErrorCode readPicture(const Shown&, LentPicture&);
  int32_t lendValue(Object, LentValue&, const ExportValue**, ExportValueType*);
  int32_t lendFormattedValue(Object, LentFormattedValue&, const ExportValueFormat**, ExportValueType*);
  int32_t lendPicture(Object, LentPicture&, const ExportPicture**);

  template <class Change>
  int32_t formatValue(Object, const ExportValue*, LentFormat&, const ExportValueFormat**, Change);
  ErrorCode formatField(const Shown&, const void* bytes, LentFormat&);
  static void describeText(const char*, LentFormat&);

  // Answers false if the object has no field format, or that cannot be resolved.
  bool resolveFieldFormat(const Shown&, std::shared_ptr<const RDFieldFormatInstance>&);
  template <class Format, class Values>
  ErrorCode resolve(const Shown&, const Format&, std::shared_ptr<const Values>&);
  // Runs the formulas of a format once for each section that is pushed, as pages do: they may count.
  template <class Format, class Values, class Evaluate>
  ErrorCode evaluateOnce(const Format&, std::shared_ptr<const Values>&, Evaluate);
  ErrorCode resolveSection(const RDArea&, const RDSection*, ExportSectionFormat&);
  bool countsByConditions(const RDSection&);
  template <class Format>
  ErrorCode withoutCounting(const RDSection*, Format);
  void runConditionsThatCount(const RDSection&);
  template <class Format, class Record, class Values>
  int32_t lendFormat(const Shown*, const Format*, Record&, std::shared_ptr<const Values>&, const Record**);

  const ExportLayout& layout_;
  const ExportLayout* gridObjects_ = nullptr;
  DSRecordReader& reader_;
  QMDrawContext& measuring_;
  const PushedSections* const sections_;
  std::pair<uint32_t, uint32_t> evaluatedFor_;  // the number of the push, and the record's
  std::unordered_map<const void*, std::shared_ptr<const void>> evaluated_;  // by their formats
  std::unordered_map<const void*, Shown> shown_;
  std::unordered_map<const RDTextObject*, std::string> plainTexts_;
  PFFormatterObjectLists layouts_;

  // ---- Lent
  LentValue value_, elementValue_;
  LentFormat format_, elementFormat_;
  LentFormattedValue formatted_, formattedElement_;
  LentPicture picture_, elementPicture_;
  std::string subreportName_;
  LentText content_, lines_;
  ExportFontInfo font_{};
  ExportBorderInfo border_{};
  ExportObjectFormat object_{};
  ExportSectionFormat section_{};
  std::shared_ptr<const RDFontColourInstance> fontValues_;  // The records point into these.
  std::shared_ptr<const RDAdornmentTypeInstance> borderValues_;
  std::shared_ptr<const RDReportObjectFormatInstance> objectValues_;
  ResolvedFieldFormat fieldFormat_;
};

// The bytes are those of a DSDataValue, or null. Texts and pictures are borrowed. Only pictures and other
// binary values need `length`.
void describeValue(FieldType, const void* bytes, uint32_t length, ExportValue&);

}  // namespace vr
