// The properties of areas and sections that are options of theirs, one line each:
//
//   static constexpr auto KeepTogether = bandOption<RDAreaProxy, &BandOptions::keepTogether>(
//       SectionOption::KeepTogether);
//
// The proxy has options(), which are those in force, and ApplyOptions(copy, which of them has changed).
#pragma once
#include "automation/served/properties.h"
#include "report/formats/section_options.h"

namespace vr {

using BandOptions = RDSectionOptionsInstance;

template <class Proxy>
class BandOptionsCopy {
 public:
  using Attribute = SectionOption;
  using After = SectionOption;
  static const RDSectionOptions& current(const Proxy& proxy) { return proxy.options(); }
  explicit BandOptionsCopy(Proxy& proxy) : proxy_(proxy) { copy_.Assign(proxy.options()); }
  RDSectionOptions& part() { return copy_; }
  Status apply(SectionOption changed) { return proxy_.ApplyOptions(copy_, changed); }

 private:
  Proxy& proxy_;
  RDSectionOptions copy_;
};

template <class Proxy, auto Member>
constexpr FormatProperty<BandOptionsCopy<Proxy>, Member> bandOption(SectionOption which) {
  return {.formula = which, .after = which};
}

}  // namespace vr
