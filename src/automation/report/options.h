// Options of the report's databases as properties of the report:
//
//   static constexpr auto UseIndexForSpeed = option<&DBReportOptions::useIndexForSpeed>(DiscardsData);
#pragma once
#include "automation/served/properties.h"
#include "database/access/report_options.h"
#include "report/sources/reading_options.h"

namespace vr {

enum class OptionChange : uint8_t {
  DiscardsData,  // The records are read anew (reading_options.h).
  TellsHosts,    // as ChangeDatabaseOptions
  DoesBoth,
};
// These short names let the declarations of options be written without the enum's scope.
inline constexpr OptionChange DiscardsData = OptionChange::DiscardsData,
                              TellsHosts = OptionChange::TellsHosts, DoesBoth = OptionChange::DoesBoth;

// The reference is mutable although the report is const, so get and put can share this access.
DBReportOptions& databaseOptions(const RDReportDocument&);
Status databaseOptionsChanged(const ServedBody&, OptionChange, const std::string& readingOptionsBefore);

// Turns a member of DBReportOptions into a property; the member is fixed at compile time, so an
// object stores only the kind of change.
template <auto Member>
struct OptionProperty {
  using Value = typename detail::MemberOf<Member>::Type;
  static constexpr Need readNeed = Need::Object, need = Need::Ready;
  OptionChange change;

  Value get(const ServedBody& body) const { return databaseOptions(*body.document()).*Member; }
  Status put(const ServedBody& body, const Value& value) const {
    // Putting the value that already holds has no effect, so it neither records a change nor
    // discards data.
    if (get(body) == value) return {};
    // The description must be taken before the assignment, as the old state cannot be had
    // afterwards.
    const std::string before = DescribeReadingOptions(*body.document());
    databaseOptions(*body.document()).*Member = value;
    return databaseOptionsChanged(body, change, before);
  }
};
template <auto Member>
constexpr OptionProperty<Member> option(OptionChange change) {
  return {change};
}

}  // namespace vr
