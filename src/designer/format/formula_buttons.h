// The buttons beside the attributes of a format. Each shows whether its attribute has a conditional formula,
// and opens the editor for it.
//
//   formulas_.Add(kHourFormula, sample.fieldFormat->time, TimeAttribute::HourType, 13);  // 13: see Add
//   void UpdateControls() override { formulas_.Refresh(); }
//   if (formulas_.OnMessage(m)) return 0;
#pragma once
#include <functional>
#include <vector>

#include "framework/dialogs/dialog_base.h"
#include "report/fields/formula_field.h"
#include "report/formats/format.h"

namespace vr {

class QMImageButton;

// What the formulas of a dialog belong to. Without fields there are none, and their buttons are hidden.
struct FormulaOwner {
  RDFieldManager* fields = nullptr;
  RDFieldDefinition* shownField = nullptr;  // CurrentFieldValue
  RDReportObject* object = nullptr;
};

void showFormulaPicture(QMImageButton&, const RDFormulaFieldDefinition*);  // by whether there is a text

class FormulaButtons {
 public:
  explicit FormulaButtons(CDialog& dialog) : dialog_(dialog) {}
  void SetOwner(const FormulaOwner& owner) { owner_ = owner; }
  const FormulaOwner& GetOwner() const { return owner_; }

  // The format must outlive its button. `resultKind` says what the formula has to answer, in the editor's
  // numbers: kFlagAttribute, kTextAttribute, or that of an enumeration. Each enumeration has a row in
  // kConstants (designer/formula/vocabulary_functions.cpp); numbers without a row there mean plain values.
  template <class V, class A>
  void Add(uint16_t button, RDFormat<V, A>& format, std::type_identity_t<A> attribute, int32_t resultKind) {
    Add(button, format, attribute, resultKind, formatTable<V>().attributes[size_t(attribute)].name);
  }
  // As the function above, for formats without a table of attributes, such as that of a font.
  template <class Format, class A>
  void Add(uint16_t button, Format& format, A attribute, int32_t resultKind, FormulaName name) {
    buttons_.push_back({button, resultKind, name,
                        [&format, attribute] { return format.GetFormula(attribute); },
                        [&format, attribute](RDFormulaFieldDefinition* formula) {
                          format.SetFormula(attribute, formula);
                        }});
  }
  void Clear() { buttons_.clear(); }

  void Refresh();
  bool OnMessage(const Msg&);  // Answers whether one of the buttons was pressed; then its formula was edited.

 private:
  struct Button {
    uint16_t id;
    int32_t resultKind;
    FormulaName name;
    std::function<RDFormulaFieldDefinition*()> get;
    std::function<void(RDFormulaFieldDefinition*)> set;
  };
  void edit(const Button&);

  CDialog& dialog_;
  FormulaOwner owner_;
  std::vector<Button> buttons_;
};

}  // namespace vr
