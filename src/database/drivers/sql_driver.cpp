// The SQL driver as a whole: its start and end, the routing of its calls, and what it can do.
#include "database/drivers/sql_driver.h"

#include "framework/app/message.h"
#include "report/document/formats.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr DriverTraits kSQLTraits{DriverKind::Server, "PhysSQLVersionNumber", /*newestMinor=*/55,
                                  /*exemptedMinor=*/8};
// These are the sizes of the pointer arrays handed to the library, and the counts that it returns
// are cut to them, so an array and its limit must change together.
constexpr uint16_t kMostServerTypes = 255, kMostJoinOptions = 10;

// The cell starts at 0 and any other value in it means yes. On an error the answer is false
// whatever the library wrote, so a caller that ignores the code reads a no.
ErrorCode askSQLQuestion(const DriverEntry<sql_entry::Question>& entry, bool& answer) {
  uint32_t cell = 0;
  const ErrorCode e = entry(&cell);
  answer = !e && cell;
  return e;
}

// Both flags become false when the entry fails, even if the library had set one of them before it
// gave up.
ErrorCode askSQLLocking(const DriverEntry<sql_entry::SQLCanUseRecordLocking>& entry, LockingSupport& answer) {
  DriverFlag possible = 0, preferred = 0;
  const ErrorCode e = entry(&possible, &preferred);
  answer = {.possible = !e && possible, .preferred = !e && preferred};
  return e;
}

}  // namespace

PhysSQLDriver::PhysSQLDriver(std::string_view name) : DriverDLL(name, kSQLTraits) {}

ErrorCode PhysSQLDriver::SQLInitPhysicalDatabase() {
  // Only the newer entry is told the engine's version; a library without it is started with no
  // arguments.
  return init2_ ? init2_(uint16_t(kEngineVersion.major), uint16_t(kEngineVersion.minor),
                         /*revision=*/uint8_t(0))
                : init_();
}

ErrorCode PhysSQLDriver::SQLTermPhysicalDatabase() {
  return term_();
}

// There is something to ask only where calls would go to the server thread: it is enabled, this is another
// thread, and the driver as a whole is not thread-safe.
bool PhysSQLDriver::QueryThreadSafeMode(SQLSession session, SQLDataFile file) const {
  if (!getMode_ || !IsLoaded() || IsThreadSafe() || !IsDLLServerThreadEnabled() || IsDLLServerThread())
    return false;
  char message[kDriverMessageSize] = {};
  uint16_t mode = 0;
  // An error and a mode of 0 both give false, and the text in the message buffer is dropped.
  return getMode_.Unrouted(session, file, &mode, message) == DriverCode::Ok && mode;
}

// The steps run either directly on the thread of the caller or by way of Route, and their code
// comes back in both cases.
ErrorCode PhysSQLDriver::runWith(const CallOptions& options, const std::function<ErrorCode()>& steps) {
  return options.onCallingThread ? guarded(steps) : Route(steps);
}

bool PhysSQLDriver::IsSortedOrderReadable() {
  bool answer = false;
  // Below that version the entry is not called at all. An error from it counts as a no, so callers
  // cannot tell a failure from a missing ability.
  return IsVersionAtLeast117() && !SQLCanReadSortedOrder(answer) && answer;
}

bool PhysSQLDriver::IsRangeOfValuesReadable() {
  bool answer = false;
  return IsVersionAtLeast117() && !SQLCanReadRangeOfValues(answer) && answer;
}

// The newest level wins: a library with the entries of levels 2 and 4 answers 4. Level 1 is what
// remains when none of the others is found, and is not looked for itself.
int PhysSQLDriver::GetDataFileInfoLevel() const {
  // The other entries of a level are required as soon as its first entry, which is looked for here, is there.
  if (fetchInfo4_) return 4;
  if (fetchInfo3_) return 3;
  return fetchInfo2_ ? 2 : 1;
}

ErrorCode PhysSQLDriver::SQLServerCompatible(SQLCompatibility& answer) {
  DriverFlag isSQL = 0, builds = 0, executes = 0;
  // All three answers are reset first, so they read as no when the call fails.
  answer = {};
  if (auto e = serverCompatible_(&isSQL, &builds, &executes)) return e;
  answer = {.isSQL = isSQL != 0, .canBuildQuery = builds != 0, .canExecuteQuery = executes != 0};
  return 0;
}

ErrorCode PhysSQLDriver::SQLCanReadSortedOrder(bool& answer) {
  return askSQLQuestion(canSort_, answer);
}

ErrorCode PhysSQLDriver::SQLCanReadRangeOfValues(bool& answer) {
  return askSQLQuestion(canReadRanges_, answer);
}

ErrorCode PhysSQLDriver::SQLCanRecognizeDataFile(bool& answer) {
  return askSQLQuestion(canRecognize_, answer);
}

ErrorCode PhysSQLDriver::SQLCanFetchDataFileInfo(bool& answer) {
  return askSQLQuestion(canFetchInfo_, answer);
}

ErrorCode PhysSQLDriver::SQLCanFetchDataFileIndexInfo(IndexInfoSupport& answer) {
  // Never stands unless the library writes something else, because it fills the caller's variable
  // directly.
  answer = IndexInfoSupport::Never;
  return canFetchIndexes_(&answer);
}

ErrorCode PhysSQLDriver::SQLCanBuildIndex(bool& answer) {
  return askSQLQuestion(canBuildIndex_, answer);
}

ErrorCode PhysSQLDriver::SQLCanFetchNRecurringRecords(bool& answer) {
  return askSQLQuestion(canCount_, answer);
}

ErrorCode PhysSQLDriver::SQLCanUseRecordLocking(LockingSupport& answer) {
  return askSQLLocking(canLockRecords_, answer);
}

ErrorCode PhysSQLDriver::SQLCanUseFileLocking(LockingSupport& answer) {
  return askSQLLocking(canLockFiles_, answer);
}

ErrorCode PhysSQLDriver::SQLLogOnPromptOptions(bool& logOnAsksForServer) {
  return askSQLQuestion(promptOptions_, logOnAsksForServer);
}

ErrorCode PhysSQLDriver::SQLCanDoServerSideProcess(bool& answer) {
  return askSQLQuestion(canGroup_, answer);
}

ErrorCode PhysSQLDriver::SQLCanProcessSelection(bool& answer) {
  return askSQLQuestion(canSelect_, answer);
}

ErrorCode PhysSQLDriver::SQLCanProcessSorting(bool& answer) {
  return askSQLQuestion(canProcessSorting_, answer);
}

ErrorCode PhysSQLDriver::SQLGetCapability(const SQLServerLogOnBlock* logOn, SQLSession session,
                                          SQLCapability capability, SQLAnswer& answer) {
  answer = SQLAnswer::Unknown;
  // With a session the call takes the options of that session; without one, as for a question put
  // before the log-on, it takes the default ones.
  return getCapability_.With(session ? ForSession(session) : CallOptions{}, logOn, session, capability,
                             &answer);
}

// Asks the library's general entry first and turns to the older single-purpose entries only when
// that one is not implemented. For Groups, a 1 from the older entry becomes Yes; if that is not
// implemented either, the answer is No and the code 0.
ErrorCode PhysSQLDriver::GetServerCapability(const SQLServerLogOnBlock* logOn, SQLSession session,
                                             SQLCapability capability, SQLAnswer& answer) {
  const ErrorCode asked = SQLGetCapability(logOn, session, capability, answer);
  if (asked != error::notImplemented) return asked;

  bool can = false;
  ErrorCode e = 0;
  switch (capability) {
    // Sorts and Ranges swallow their errors, so a failure there ends as No, while Groups and
    // Selects pass theirs on through e.
    case SQLCapability::Sorts: can = IsSortedOrderReadable(); break;
    case SQLCapability::Ranges: can = IsRangeOfValuesReadable(); break;
    case SQLCapability::Groups: e = SQLCanDoServerSideProcess(can); break;
    case SQLCapability::Selects: e = SQLCanProcessSelection(can); break;
    case SQLCapability::Loaded: can = IsLoaded(); break;
    // A capability such as Distinct or NullTests has no older entry to ask, so the caller gets an
    // error instead of a No.
    default: return QMSetError(error::sqlFeatureNotSupported);
  }
  // A driver that lacks the older entry as well cannot do what it asks about.
  if (e && e != error::notImplemented) return e;
  answer = can ? SQLAnswer::Yes : SQLAnswer::No;
  return 0;
}

ErrorCode PhysSQLDriver::SQLFetchDatabaseName(const std::string& server, std::vector<std::string>& names) {
  names.clear();
  char* fetched[kMostServerTypes] = {};
  uint16_t count = fetchNames_ ? 0 : 1;  // The older entry fetches a single name, and counts nothing.
  if (auto e =
          fetchNames_ ? fetchNames_(fetched, kMostServerTypes, &count, server.c_str()) : fetchName_(fetched))
    return e;
  // A count above the array would make the copy read past its end: 300 becomes 255. The same
  // reduced count goes to the freeing entry.
  count = std::min(count, kMostServerTypes);
  // The names are copied before the library's texts are released, and each fetching entry is
  // paired with its own freeing entry.
  return copyAndFree([&] { names = driverTexts(fetched, count); },
                     [&] { return fetchNames_ ? freeNames_(fetched, count) : freeName_(fetched); });
}

ErrorCode PhysSQLDriver::SQLFetchJoinOptionInfo(std::vector<SQLJoinChoice>& joins) {
  joins.clear();
  // The built-in list below needs no call to the library, so this check is what keeps a driver
  // that is not loaded from offering joins.
  if (auto e = RequireLoaded()) return e;
  if (!fetchJoins_) {
    return guarded([&] {
      uint32_t textId = textId::joinOptions;  // The texts of the four joins follow each other.
      using enum SQLJoinType;
      // The order must match that of the texts, since the number moves on by one with each join:
      // Equal takes the first and FullOuter the first plus 3.
      for (SQLJoinType type : {Equal, LeftOuter, RightOuter, FullOuter})
        joins.push_back({type, resourceText(textId++)});
    });
  }

  SQLJoinOption* fetched[kMostJoinOptions] = {};
  uint16_t count = 0;
  if (auto e = fetchJoins_(fetched, kMostJoinOptions, &count)) return e;
  count = std::min(count, kMostJoinOptions);
  return copyAndFree(
      [&] {
        // Empty slots are skipped in the copy but still counted when the array is handed back.
        for (const SQLJoinOption* join : std::span(fetched, count))
          if (join) joins.push_back({join->type, bufferText(join->text)});
      },
      [&] { return freeJoins_(fetched, count); });
}

ErrorCode PhysSQLDriver::SQLFetchDatabasebitmap(void*& owner, void*& bitmap) {
  // Both pointers are cleared first, so a call that fails without writing leaves null and not an
  // old value.
  owner = nullptr;
  bitmap = nullptr;
  return fetchBitmap_(&owner, &bitmap);
}

ErrorCode PhysSQLDriver::SQLFreeDatabasebitmap(void* bitmap) {
  // Only the bitmap goes back to the library; the owner that was fetched with it is not passed.
  return freeBitmap_(bitmap);
}

}  // namespace vr
