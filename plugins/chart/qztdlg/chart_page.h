// A page of the dialog. Its constructor binds controls to what they show of the chart. What the user changes
// is in the chart at once, and nothing else is written.
//
//   bindCheck(kShow, flag(attribute::ShowLegend));
//   bindChoice(kPlace, value(attribute::LegendPlace), kPlaces);
//
// A number counts once it is valid. The page can only be left, and the dialog only be closed by OK, with
// valid ones.
#pragma once
#include <functional>
#include <limits>
#include <vector>

#include "framework/dialogs/dialog.h"
#include "plugins/chart/qztdlg/edited_chart.h"

namespace vr::chartDialogs {

template <class Value>
struct Bound {
  std::function<Value()> get;
  std::function<void(const Value&)> set;
};

class ChartPage : public QMDialog {
 public:
  ChartPage(uint16_t templateId, EditedChart& chart) : QMDialog(templateId), chart_(chart) {}
  std::string caption() const;  // of its tab

 protected:
  static constexpr double kAnyNumber = std::numeric_limits<double>::max();

  // ---- What a control is bound to
  Bound<int16_t> value(ChartAttribute<int16_t>, ChartElement = {}) const;
  Bound<bool> flag(ChartAttribute<int16_t>, ChartElement = {}) const;
  // A field of an attribute that is a record. Records are packed, so only functions may reach into them.
  template <class Record, class Field>
  Bound<Field> fieldOf(ChartAttribute<Record> attribute, Field (*get)(const Record&),
                       void (*set)(Record&, Field)) const {
    const GraphLook look = chart_.look();
    return {[=] { return get(look.get(attribute)); },
            [=](const Field& value) {
              Record record = look.get(attribute);
              set(record, value);
              look.set(attribute, record);
            }};
  }

  // ---- Controls
  void bindCheck(uint16_t control, Bound<bool>);
  void bindText(uint16_t control, Bound<std::string>);
  void bindNumber(uint16_t control, int32_t least, int32_t most, Bound<int32_t>);
  void bindNumber(uint16_t control, int32_t least, int32_t most, const Bound<int16_t>&);
  void bindDecimal(uint16_t control, Bound<double>, double least = -kAnyNumber, double most = kAnyNumber);
  // How numbers are written. All of the attributes get what is chosen, and the first one is shown.
  void bindFormat(
      uint16_t control, std::vector<ChartAttribute<ChartNumberFormat>>,
      std::function<void()> whenChosen = [] {});
  template <class Value, size_t count>
  void bindChoice(uint16_t control, Bound<Value> bound, const ChoiceOf<Value> (&table)[count]) {
    bind(control, std::move(bound),
         [control, &table](CDataExchange& x, Value& value) { DDX_Choice<Value>(x, control, value, table); });
  }

  void DoDataExchange(CDataExchange&) override;
  intptr_t OnMessage(const Msg&) override;
  void OnOK() override;  // The dialog around it is meant.
  void OnCancel() override;

  EditedChart& chart_;

 private:
  struct Binding {
    uint16_t control;
    std::function<void(CDataExchange&)> exchange;
    std::function<bool()> isValid;  // none: always
    bool isTouched = false;         // The user has changed the control since it was filled.
  };
  template <class Value, class Exchange>
  void bind(uint16_t control, Bound<Value> bound, Exchange exchange, std::function<bool()> isValid = {}) {
    auto both = [bound = std::move(bound), exchange = std::move(exchange)](CDataExchange& x) {
      const Value before = bound.get();
      Value value = before;
      exchange(x, value);
      if (x.save && value != before) bound.set(value);
    };
    bindings_.push_back({control, std::move(both), std::move(isValid)});
  }
  void takeFrom(uint16_t control);

  std::vector<Binding> bindings_;
};

}  // namespace vr::chartDialogs
