// The event by which a client says what has become of a table's fields.
#include "automation/report/field_mapping_data.h"
#include "automation/report/report.h"
#include "automation/served/object_array.h"
#include "database/access/database_dialogs.h"
#include "database/access/table_record.h"
#include "report/document/report_document.h"
#include "report/document/report_use.h"
#include "report/needs/automation.h"

namespace vr {
namespace {

using MappedFields = std::vector<Kept<CMFieldMappingData>>;

MappedFields usedFields(RDReportDocument& report, const DBTableRecord& stored,
                        const std::vector<DBFieldMapItem>& items) {
  MappedFields fields;
  for (const DBFieldMapItem& item : items)
    fields.push_back(makeKept<CMFieldMappingData>(report, VRFieldValueType(item.type), stored.name, item.name,
                                                  int16_t(item.mappedTo ? int(*item.mappedTo) : -1)));
  return fields;
}

MappedFields fieldsOf(RDReportDocument& report, const DBTableRecord& current) {
  MappedFields fields;
  for (const DBFieldRecord& field : current.fields)
    fields.push_back(makeKept<CMFieldMappingData>(report, VRFieldValueType(field.type), current.name,
                                                  field.name, int16_t(fields.size())));
  return fields;
}

bool hasMappingEvent(RDReportDocument& report) {
  return report.HasEventSinks() &&
         static_cast<const CMReport&>(report.GetFaces()).FieldMappingType({}) == vrEventFieldMapping;
}

}  // namespace

bool mapFieldsByEvent(RDReportDocument& report, std::vector<DBFieldMapItem>& items,
                      const DBTableRecord& stored, const DBTableRecord& current) {
  // Who listens only to the main report maps the tables of its subreports too.
  RDReportDocument& heard = hasMappingEvent(report) ? report : report.GetMainReport();
  if (!hasMappingEvent(heard)) return false;
  const MappedFields fields = usedFields(heard, stored, items);
  Variant reportFields, databaseFields;
  if (failed(makeObjectArray(fields, &reportFields)) ||
      failed(makeObjectArray(fieldsOf(heard, current), &databaseFields)))
    throw std::bad_alloc();
  // The handler may read everything, but the tables stay as they are until they have been compared.
  const HeldDesign held(heard);
  const bool usesDefault = heard.FireFieldMapping(reportFields, databaseFields);
  for (size_t i = 0; i < items.size(); ++i) {
    const int16_t place = fields[i]->MappingToFieldIndex();
    items[i].mappedTo = place < 0 ? std::nullopt : std::optional(uint16_t(place));
  }
  return !usesDefault;
}

}  // namespace vr
