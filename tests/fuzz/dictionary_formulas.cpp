// Any bytes are read as the formulas and tables of a dictionary without harm, and the formulas that were read
// can be compiled.
#include <cstdlib>

#include "framework/files/tlv_file.h"
#include "support/test_catalog.h"

using namespace vr;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  std::unique_ptr<QMTLVFile> file;
  if (QMOpenMemoryTLVFile(std::string(reinterpret_cast<const char*>(data), size), file)) abort();
  const auto catalog = emptyCatalog();
  DictFieldManager& manager = catalog->GetFieldManager();
  if (manager.LoadFormulasAndSources(*file)) return 0;
  manager.ForEachFormulaField([](RDFieldDefinition& formula) {
    const FieldReference use(nullptr, &formula);
    return true;
  });
  return 0;
}
