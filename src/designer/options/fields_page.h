// The page "Fields": the formats of new fields, for each kind of values.
#pragma once
#include "designer/options/options_page.h"
#include "framework/options/options_store.h"
#include "report/formats/border.h"
#include "report/formats/field_format.h"
#include "report/objects/object_format.h"
#include "values/field_type.h"

namespace vr {

class VFieldsOptionsPage : public OptionsPage {
 public:
  VFieldsOptionsPage();

  void LoadOptions() override;
  void SaveOptions() override;

 private:
  struct Formats {
    FieldType type;
    RDReportObjectFormat object;
    RDAdornmentType border;
    RDFieldFormat field, fieldBefore;  // as it is now, and as it was when the page was loaded
  };
  intptr_t OnMessage(const Msg&) override;
  void edit(Formats&);

  NewObjectOptions& newObjects_;
  std::vector<Formats> formats_;  // in the order of the buttons
};

}  // namespace vr
