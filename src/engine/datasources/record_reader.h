// Walks the records of a data source, and keeps three at hand: the previous, the current and the next one.
// Formulas and formats are evaluated for a reader.
#pragma once
#include <memory>
#include <vector>

#include "engine/data_value.h"

namespace vr {

class FLVariableValueSet;
class FontFamilyList;
class RDReportDefinition;
class RecordCopy;

enum class RecordSlot { Previous, Current, Next };

class DSRecordReader : public QMObject, public RefCounted {
 public:
  explicit DSRecordReader(RDReportDefinition& report) : report_(report) {}
  RDReportDefinition& GetReportDefinition() const { return report_; }

  // ---- Values; none for null. Also: GetCurrentValue, GetPreviousValuesWithFlags and their kin.
  virtual ErrorCode GetValue(RDFieldDefinition&, RecordSlot, Ref<DSDataValue>&);
  // All values of a parameter; a range is two values and one byte of flags.
  virtual ErrorCode GetValues(RDFieldDefinition&, RecordSlot, std::vector<Ref<DSDataValue>>&,
                              std::vector<uint8_t>& rangeFlags);
  virtual bool IsFirstRecord() const;
  virtual bool IsLastRecord() const;
  bool inRepeatedGroupHeader = false;  // set by the page formatter

  // ---- Of its data source
  virtual FLVariableValueSet* GetVariableValues();
  virtual FLVariableValueSet* GetMainReportVariableValues();  // when it reads for a subreport
  virtual void* GetUserFunctionState();
  virtual void BindDatabaseToSource();

  // ---- For the page formatter
  virtual Ref<RecordCopy> SaveRecordCopy();  // none without a current record
  virtual void RestoreRecordCopy(const RecordCopy&);
  virtual int16_t GetRecordLevel() const;  // -1 without a current record
  virtual uint16_t GetGroupValue(uint16_t level);

  const FontFamilyList* GetFontFamilyList();  // of the report's printer; null when that cannot be asked

 private:
  RDReportDefinition& report_;
  std::shared_ptr<const FontFamilyList> fontFamilies_;
};

}  // namespace vr
