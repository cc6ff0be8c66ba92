// The properties of areas and sections that are options of theirs. The proxy has options(), which are those
// in force, and ApplyOptions(copy, which of them has changed).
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

// The options that both areas and sections have.
template <class Proxy>
class CommonBandOptions {
 public:
  static constexpr auto Suppress = bandOption<Proxy, &BandOptions::suppress>(SectionOption::Suppress);
  static constexpr auto NewPageBefore =
      bandOption<Proxy, &BandOptions::newPageBefore>(SectionOption::NewPageBefore);
  static constexpr auto NewPageAfter =
      bandOption<Proxy, &BandOptions::newPageAfter>(SectionOption::NewPageAfter);
  static constexpr auto KeepTogether =
      bandOption<Proxy, &BandOptions::keepTogether>(SectionOption::KeepTogether);
  static constexpr auto ResetPageNumberAfter =
      bandOption<Proxy, &BandOptions::resetPageNumberAfter>(SectionOption::ResetPageNumberAfter);
  static constexpr auto PrintAtBottomOfPage =
      bandOption<Proxy, &BandOptions::printAtBottomOfPage>(SectionOption::PrintAtBottomOfPage);
};

}  // namespace vr
