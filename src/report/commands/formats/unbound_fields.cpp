/*
 * Supplies what is needed to create an unbound field: the entry for its type, a name nobody uses
 * yet, and the size of the object that will show it. The entry found by findUnboundKind feeds the
 * other two functions, which take its word for the name and its sample length for the measuring.
 */
#include "report/commands/formats/unbound_fields.h"

#include <new>

#include "framework/app/message.h"
#include "report/commands/formats/new_field_object.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/formats/default_formats.h"
#include "text_ids.h"

namespace vr {
namespace {

// The lengths of samples matter only for texts, which get ten letters.
constexpr UnboundKind kUnboundKinds[] = {
    {FieldType::Number, textId::numberType, 8},     {FieldType::Currency, textId::currencyType, 8},
    {FieldType::Boolean, textId::booleanType, 2},   {FieldType::Date, textId::dateType, 4},
    {FieldType::Time, textId::timeType, 4},         {FieldType::String, textId::stringType, 11},
    {FieldType::DateTime, textId::dateTimeType, 8},
};

}  // namespace

// The pointer leads into a constant table, so it stays valid and nobody has to free it.
const UnboundKind* findUnboundKind(FieldType type) {
  for (const UnboundKind& kind : kUnboundKinds)
    if (kind.type == type) return &kind;
  return nullptr;
}

std::string freeUnboundName(const RDReportDefinition& report, const UnboundKind& kind) {
  constexpr int kMost = 16000;
  const std::string begin = resourceText(textId::unboundWord) + resourceText(kind.word);
  // Counts up from 1 and takes the first gap: if 1 and 3 are taken, the answer ends in 2. The last
  // number tried is 15999.
  for (int n = 1; n < kMost; ++n) {
    std::string name = begin + std::to_string(n);
    if (!report.GetDocument()->FindNamedObject(name) &&
        !report.GetFieldManager().FindFormulaFieldByName(name))
      return name;
  }
  throw std::bad_alloc();
}

ErrorCode measureUnboundField(const UnboundKind& kind, const LogicalFont& font, Size& size) {
  const RDFieldFormat& format = *RDDefaultFieldFormats::GetInstance().GetFormatForValueType(kind.type);
  return measureSample({kind.type, kind.sampleLength}, font, *lookOfNewObject(kind.type).format.values(),
                       *format.values(), size);
}

}  // namespace vr
