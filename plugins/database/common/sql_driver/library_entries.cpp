// The entries that speak of the library as a whole: its version, and what it can do. sql_api.h tells what the
// parameters without a name are.
#include "plugins/database/common/sql_driver/handles.h"
#include "plugins/database/common/sql_driver/library.h"
#include "plugins/export/common/thread_safe.h"  // defines entries of the library

namespace vr::sql {
namespace {

constexpr SQLJoinType kFirstJoinType = SQLJoinType::Equal, kLastJoinType = SQLJoinType::NotEqual;

DriverCode answerQuestion(uint32_t* answer, SQLAnswer with) {
  *answer = with == SQLAnswer::Yes;
  return DriverCode::Ok;
}

// Only the order of texts depends on the database. The session may be missing.
SQLAnswer capability(SQLCapability which, SQLSession session = 0) {
  using enum SQLCapability;
  constexpr SQLCapability kAlways[] = {
      AnswersWithoutLogOn, Sorts,        Ranges,   Groups, Selects,
      NullTests,           OrConditions, Distinct, Loaded, GroupsOnlyWhenSelecting};
  if (which == OrdersTextsLikeReport && !session) return SQLAnswer::Unknown;
  // OfLibrary asks whether a log-on may bring a connect text.
  const bool has = which == OfLibrary               ? driverPart().takesConnectText()
                   : which == OrdersTextsLikeReport ? sessionOf(session)->isSqlite()
                                                    : std::ranges::count(kAlways, which) > 0;
  return has ? SQLAnswer::Yes : SQLAnswer::No;
}

// A read sees one state of the database, without any lock that the engine could ask for.
DriverCode answerNoLocking(DriverFlag* possible, DriverFlag* preferred) {
  *possible = 0;
  *preferred = 0;
  return DriverCode::Ok;
}

}  // namespace

// From version 1.55 on, the engine uses the current layout of fields (FieldLayout::Current).
VR_DRIVER_ENTRY(sql_entry, PhysSQLVersionNumber)(uint16_t* major, uint16_t* minor, DriverMessage) {
  *major = 1;
  *minor = 55;
  return DriverCode::Ok;
}

// All state lies in the handles, so there is nothing to set up for the library or for a thread.

VR_DRIVER_ENTRY(sql_entry, SQLInitPhysicalDatabase)(DriverMessage) {
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(sql_entry, SQLTermPhysicalDatabase)(DriverMessage) {
  return DriverCode::Ok;
}

// ---- What it can do

VR_DRIVER_ENTRY(sql_entry, SQLServerCompatible)
(DriverFlag* isSQLDriver, DriverFlag* buildsQueries, DriverFlag* executesQueries, DriverMessage) {
  *isSQLDriver = 1;
  *buildsQueries = 1;
  *executesQueries = 1;
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(sql_entry, SQLGetCapability)
(const SQLServerLogOnBlock*, SQLSession session, SQLCapability which, SQLAnswer* answer, DriverMessage) {
  *answer = capability(which, session);
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(sql_entry, SQLCanReadSortedOrder)(uint32_t* answer, DriverMessage) {
  return answerQuestion(answer, capability(SQLCapability::Sorts));
}

VR_DRIVER_ENTRY(sql_entry, SQLCanReadRangeOfValues)(uint32_t* answer, DriverMessage) {
  return answerQuestion(answer, capability(SQLCapability::Ranges));
}

VR_DRIVER_ENTRY(sql_entry, SQLCanRecognizeDataFile)(uint32_t* answer, DriverMessage) {
  return answerQuestion(answer, SQLAnswer::Yes);
}

VR_DRIVER_ENTRY(sql_entry, SQLCanFetchDataFileInfo)(uint32_t* answer, DriverMessage) {
  return answerQuestion(answer, SQLAnswer::Yes);
}

VR_DRIVER_ENTRY(sql_entry, SQLCanFetchNRecurringRecords)(uint32_t* answer, DriverMessage) {
  return answerQuestion(answer, SQLAnswer::Yes);
}

VR_DRIVER_ENTRY(sql_entry, SQLCanBuildIndex)(uint32_t* answer, DriverMessage) {
  return answerQuestion(answer, SQLAnswer::No);
}

VR_DRIVER_ENTRY(sql_entry, SQLCanFetchDataFileIndexInfo)(IndexInfoSupport* support, DriverMessage) {
  *support = IndexInfoSupport::AllKnown;
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(sql_entry, SQLCanUseRecordLocking)
(DriverFlag* possible, DriverFlag* preferred, DriverMessage) {
  return answerNoLocking(possible, preferred);
}

VR_DRIVER_ENTRY(sql_entry, SQLCanUseFileLocking)(DriverFlag* possible, DriverFlag* preferred, DriverMessage) {
  return answerNoLocking(possible, preferred);
}

VR_DRIVER_ENTRY(sql_entry, SQLFetchJoinOptionInfo)
(SQLJoinOption** options, uint16_t most, uint16_t* count, DriverMessage message) {
  *count = 0;
  return answer(message, [&] {
    for (auto type = uint16_t(kFirstJoinType); type <= uint16_t(kLastJoinType) && *count < most; ++type) {
      auto option = std::make_unique<SQLJoinOption>();
      option->type = SQLJoinType(type);
      // The texts stand in the order of the types.
      putDriverText(option->text, sizeof option->text, resourceText(textId::joinTypes + *count));
      options[(*count)++] = option.release();
    }
  });
}

VR_DRIVER_ENTRY(sql_entry, SQLFreeJoinOptionInfo)(SQLJoinOption** options, uint16_t count, DriverMessage) {
  for (SQLJoinOption*& option : std::span(options, count)) takeBack<SQLJoinOption>(option);
  return DriverCode::Ok;
}

}  // namespace vr::sql
