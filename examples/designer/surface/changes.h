// What a report tells its design host. Each change comes as a plain value, with handles of what it concerns.
#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "client/Report.h"
#include "client/ReportObject.h"
#include "client/Section.h"

struct Change {
  enum Code : int32_t {  // As the report numbers them; src/report/definition/change.h says when each comes.
    SectionHeight = 1000,
    ObjectInserted = 1001,  // or it has another place in the drawing order
    ObjectRemoved = 1002,   // Sent before the object goes.
    ObjectMoved = 1003,
    ObjectContent = 1004,
    DataDiscarding = 1005,
    FormulaAdded = 1010,
    FormulaDeleted,
    ParameterEdited = 1014,
    ParameterAdded,
    ParameterDeleted,
    FieldFormat = 1018,
    Guidelines,
    ObjectFont,
    ObjectFormat,
    SortFields,
    TextEdited,
    TextSelection,
    TextFormat,
    TextAlignment,
    SectionRemoved = 1029,  // This one and the next come before it happens, too.
    GroupRemoved,
    SubreportLinks = 1033,
    SavedDataDiscarded = 1038,
    GridItem = 1045,
    StringCompare,
    TotalsDiscarded = 1048,
    Title = 1053,
    RunningTotalDeleted = 1056,
    RunningTotalAdded,
    RunningTotalEdited,
    SQLExpressionAdded = 1060,
    SQLExpressionDeleted,
    GroupingOnServer = 1064,
    ParameterOptions,
    FieldUsed = 1067,
    FieldUnused,
    RunningTotalInserted,
    RefreshState = 1072,
    ObjectName = 2000,
    ObjectProperties,
    SubreportName,
    ReportProperties = 2004,
    Found,
    AlertName,
    Alerts,
  };
  int32_t code = 0;
  bool hasNotice = false;           // false: only the code is known, not which object or section has changed
  vr::client::ReportObject object;  // the one that changes
  vr::client::Section section;      // the one that changes, or that has or had the object
  std::optional<vr::Rect> before;   // where the object was: twips in the section
  // With the code Found: the objects that a search for a text has found.
  std::vector<vr::client::ReportObject> found;
};

// Hears of the changes of a report or a subreport for as long as it lives.
class Changes {
 public:
  Changes(const vr::client::Report&, std::function<void(const Change&)>);
  ~Changes();
  Changes(const Changes&) = delete;

 private:
  const vr::client::Report report_;
  const std::shared_ptr<const std::function<void(const Change&)>> hear_;
  uint32_t cookie_ = 0;
};
