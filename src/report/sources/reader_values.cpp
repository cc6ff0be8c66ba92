// The values that a reader answers, and those that it stores.
#include "framework/app/message.h"
#include "framework/print/printer.h"
#include "platform/draw/dc.h"
#include "report/definition/formula_interface.h"
#include "report/definition/record_copy.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_data_value.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/running_total.h"
#include "report/fields/running_totals.h"
#include "report/fields/special_fields.h"
#include "report/formats/font_families.h"
#include "report/saved/record_store.h"
#include "report/sources/data_source_base.h"
#include "report/sources/page_count.h"
#include "report/sources/record_reader.h"
#include "report/sources/shown_value.h"
#include "text_ids.h"

namespace vr {
namespace {

bool sameValue(const DSDataValue* a, const DSDataValue* b) {
  return a && b ? a->IsEqualValue(*b) : a == b;
}

// The reader's current record, as running totals ask about it.
class CountedRecord final : public RunningTotalRecord {
 public:
  explicit CountedRecord(DSRecordReader& reader) : reader_(reader) {}

  ErrorCode GetValue(const QMObject& field, Ref<DSDataValue>& value) override {
    return reader_.GetValue(asField(field), RecordSlot::Current, value);
  }
  // The first record brings a new value, also where that is null. A value that cannot be read counts as null.
  bool HasChanged(const QMObject& field) override {
    if (reader_.IsFirstRecord()) return true;
    Ref<DSDataValue> before, now;
    (void)reader_.GetValue(asField(field), RecordSlot::Previous, before);
    (void)GetValue(field, now);
    return !sameValue(now.get(), before.get());
  }
  bool BeginsGroup(int& level) override {
    level = reader_.GetStartLevel();
    return reader_.StartsGroup();
  }
  bool Holds(const QMObject& formula) override {
    Ref<DSDataValue> value;
    const void* bytes = nullptr;
    return asField(formula).GetValueType() == FieldType::Boolean && !GetValue(formula, value) && value &&
           !value->GetValuePtr(bytes) && bytes && valueAs<int16_t>(bytes);
  }

 private:
  static RDFieldDefinition& asField(const QMObject& object) {
    return static_cast<RDFieldDefinition&>(const_cast<QMObject&>(object));
  }
  DSRecordReader& reader_;
};

}  // namespace

// ---- Reading values

ErrorCode DSRecordReader::GetValue(RDFieldDefinition& field, RecordSlot slot, Ref<DSDataValue>& value) {
  value = nullptr;
  const ErrorCode failure = findValue(field, slot, value);
  return withCause(error::fieldValueNotRead, failure);
}

ErrorCode DSRecordReader::findValue(RDFieldDefinition& field, RecordSlot slot, Ref<DSDataValue>& value) {
  DSDataSourceBase* source = GetDataSource();
  if (!source) return 0;
  const FieldKind kind = field.GetStorageKind();
  const EvaluationLevel level = field.GetEvaluationLevel();
  if (kind == FieldKind::Parameter) {
    std::vector<Ref<DSDataValue>> values;
    std::vector<uint8_t> rangeFlags;
    if (auto e = source->GetParameterValues(field, values, rangeFlags)) return e;
    if (!values.empty()) value = values.front();
    return 0;
  }
  if (kind == FieldKind::RunningTotal) {
    if (!runningTotals_ || slot == RecordSlot::Next || !GetRecord(slot)) return 0;
    DSDataValue* result = nullptr;
    const ErrorCode failure = runningTotals_->Lookup(static_cast<RDRunningTotalFieldDefinition&>(field),
                                                     result, slot == RecordSlot::Previous);
    value = Ref<DSDataValue>(result);
    return failure;
  }
  if (kind == FieldKind::SpecialVar)
    if (Ref<DSDataValue>* ofPage =
            pageValue(static_cast<RDSpecialVarFieldDefinition&>(field).GetSpecialType())) {
      value = *ofPage;
      return 0;
    }

  DSRecordStore* record =
      level == EvaluationLevel::BeforeReading ? source->GetBeforeReadingRecord() : GetRecord(slot);
  if (!record) return 0;
  // Behind the last record, a formula that is computed only now would take all its fields for null.
  if (slot == RecordSlot::Next && record->endOfData) return 0;
  // A formula that the source computes only now needs the running totals and the page of the one who asks.
  std::optional<RDReportFormulaInterface::ReaderScope> attached;
  if (kind == FieldKind::Formula && level == EvaluationLevel::WhilePrinting)
    attached.emplace(*report_.GetDocument()->GetFormulaInterface(), this);
  return record->GetValue(field, value);
}

ErrorCode DSRecordReader::GetValues(RDFieldDefinition& field, RecordSlot slot,
                                    std::vector<Ref<DSDataValue>>& values, std::vector<uint8_t>& rangeFlags) {
  values.clear();
  rangeFlags.clear();
  if (DSDataSourceBase* source = GetDataSource(); source && field.IsPromptingVarField()) {
    const ErrorCode failure = source->GetParameterValues(field, values, rangeFlags);
    return withCause(error::fieldValueNotRead, failure);
  }
  Ref<DSDataValue> value;
  if (auto e = GetValue(field, slot, value)) return e;
  if (value) values.push_back(std::move(value));
  return 0;
}

ErrorCode DSRecordReader::GetNamedValue(RDFieldDefinition& field, RecordSlot slot,
                                        std::optional<NamedValue>& named) {
  named.reset();
  if (field.IsMemo() || field.IsBlob()) return 0;
  Ref<DSDataValue> value;
  const void* bytes = nullptr;
  if (auto e = GetValue(field, slot, value)) return e;
  if (auto e = value ? value->GetValuePtr(bytes) : ErrorCode()) return e;
  named = {field.GetFormulaName(), bytes ? makeRef<DSCachedDataValue>(&field, bytes) : nullptr};
  return 0;
}

ErrorCode DSRecordReader::IsSameAsPrevious(RDFieldDefinition& field, bool& same) {
  same = false;
  if (IsFirstRecord()) return 0;
  Ref<DSDataValue> now, before;
  ErrorCode failure = GetValue(field, RecordSlot::Current, now);
  if (!failure) failure = PeekValue(*this, field, RecordSlot::Previous, before);
  if (failure) return QMSetError(error::previousValueNotCompared, failure);
  same = sameValue(now.get(), before.get());
  return 0;
}

ErrorCode DSRecordReader::GetFieldText(int32_t specialField, std::string& text) {
  text.clear();
  RDFieldDefinition* field = findSpecialField(specialField);
  if (!field || !IsStringOrMemoType(field->GetValueType())) return QMSetError(error::notSupported);
  Ref<DSDataValue> value;
  const void* bytes = nullptr;
  if (auto e = GetValue(*field, RecordSlot::Current, value)) return e;
  if (auto e = value ? value->GetValuePtr(bytes) : ErrorCode()) return e;
  text = valueText(bytes);
  return 0;
}

// ---- Storing values

ErrorCode DSRecordReader::StoreFieldValue(RDFieldDefinition& field, const void* bytes, DSRecordStore* record,
                                          const ValueDescription* description) {
  if (!record) record = current_.get();
  if (!record || !field.IsUsed()) return 0;
  if (!description) return record->SetFieldText(field, bytes);
  record->SetFieldText(field, *description, bytes);
  return 0;
}

ErrorCode DSRecordReader::EvaluateSectionFormulas(const RDSection& section) {
  DSDataSourceBase* source = GetDataSource();
  return source ? source->EvaluateSectionFormulas(section, *this) : 0;
}

Ref<RecordCopy> DSRecordReader::SaveRecordCopy() {
  return current_ ? current_->SaveCopy() : nullptr;
}

void DSRecordReader::RestoreRecordCopy(const RecordCopy& copy) {
  if (current_) current_->RestoreCopy(copy);
}

// Counts the current record in the running totals.
ErrorCode DSRecordReader::MatchSharedValues() {
  if (!runningTotals_ || IsEndOfData()) return 0;
  CountedRecord record(*this);
  return runningTotals_->MatchAll(record);
}

// ---- Special fields

RDFieldDefinition* DSRecordReader::findSpecialField(int32_t type) const {
  return report_.GetFieldManager().FindSpecialVarField(VRSpecialVarType(type));
}

Ref<DSDataValue>* DSRecordReader::pageValue(int32_t type) {
  switch (type) {
    case vrSVTPageNumber: return &pageNumber_;
    case vrSVTTotalPageCount: return &pageCount_;
    case vrSVTPageNofM: return &pageNofM_;
    default: return nullptr;
  }
}

ErrorCode DSRecordReader::storeSpecial(int32_t type, const void* bytes, DSRecordStore* record,
                                       ErrorCode whenItFails) {
  RDFieldDefinition* field = findSpecialField(type);
  if (field && !field->IsUsed()) return 0;
  if (Ref<DSDataValue>* ofPage = field ? pageValue(type) : nullptr) {
    *ofPage = makeRef<DSCachedDataValue>(field, bytes);
    return 0;
  }
  if (field && !StoreFieldValue(*field, bytes, record)) return 0;
  return QMSetError(whenItFails, QMSetError(error::specialFieldNotStored));
}

ErrorCode DSRecordReader::SetRecordNumber(uint32_t number, DSRecordStore* record) {
  return storeSpecial(vrSVTRecordNumber, &number, record, error::recordNumberNotStored);
}

ErrorCode DSRecordReader::SetGroupNumber(uint32_t number, DSRecordStore* record) {
  return storeSpecial(vrSVTGroupNumber, &number, record, error::groupNumberNotStored);
}

ErrorCode DSRecordReader::SetPageNumber(uint32_t number) {
  return storeSpecial(vrSVTPageNumber, &number, nullptr, error::pageNumberNotStored);
}

ErrorCode DSRecordReader::SetPageCounts(uint32_t total, uint32_t page) {
  if (auto e = storeSpecial(vrSVTTotalPageCount, &total, nullptr, error::pageCountNotStored)) return e;
  const auto text = total == kUnknownPageCount ? QMFormatMessage(textId::pageN, page)
                                               : QMFormatMessage(textId::pageNofM, page, total);
  return storeSpecial(vrSVTPageNofM, text.value_or("").c_str(), nullptr, error::pageCountNotStored);
}

bool NeedsPageCount(const RDFieldDefinition& field) {
  if (field.IsFormulaField())
    return static_cast<const RDFormulaFieldDefinition&>(field).GetProperties().UsesTotalPageCount;
  return field.IsTotalPageCount();
}

bool LacksPageCount(DSRecordReader& reader, const RDFieldDefinition& field) {
  if (!NeedsPageCount(field)) return false;
  RDFieldDefinition* count =
      reader.GetReportDefinition().GetFieldManager().FindSpecialVarField(vrSVTTotalPageCount);
  Ref<DSDataValue> value;
  const void* bytes = nullptr;
  if (!count || reader.GetValue(*count, RecordSlot::Current, value)) return false;
  return value && !value->GetValuePtr(bytes) && bytes &&
         valueAs<uint32_t>(bytes) == DSRecordReader::kUnknownPageCount;
}

const FontFamilyList* DSRecordReader::GetFontFamilyList() {
  if (fontFamilies_) return fontFamilies_.get();
  Printer* printer = report_.GetPrinter();
  if (auto dc = printer ? printer->MakeIC() : nullptr) {
    auto list = std::make_shared<FontFamilyList>();
    list->Fill(*dc);
    fontFamilies_ = std::move(list);
  }
  return fontFamilies_.get();
}

}  // namespace vr
