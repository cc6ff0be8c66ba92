// Whatever the clipboard offers as a field is refused or read without harm, and one that was read can be used
// and described again.
#include "support/full_report.h"

using namespace vr;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  TestReport report;
  report.addGroup(report.field("Customers.Name"));
  QMMemFile file(std::string(data, data + size)), again;
  QMArchive in(file, QMArchive::load), out(again, QMArchive::store);
  RDFieldDefinition* field = nullptr;
  if (report.fields().ReadEmbeddedField(in, field, report.definition().GetSection(AreaKind::Group))) return 0;
  const FieldReference use(nullptr, field);
  field->GetFormulaReference();
  static_cast<void>(field->WriteEmbeddedDescription(out));
  return 0;
}
