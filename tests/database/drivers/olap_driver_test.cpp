#include "database/drivers/olap_driver.h"

#include "database/drivers/puppet_fixture.h"

using namespace vr;

namespace {

constexpr SQLSession kCubeSession = 5;

// An array of texts as an entry hands it out.
struct HandedOutTexts {
  HandedOutTexts(std::initializer_list<const char*> given) {
    for (const char* text : given) texts.push_back(const_cast<char*>(text));
  }
  std::vector<char*> texts;
};

}  // namespace

TEST_CASE_FIXTURE(DriverTest, "A server driver needs no OLAP entry") {
  PuppetDriver puppet("x2stest", {1, 55});
  puppet.omit("SQLFetchMemberInfo");
  puppet.omit("SQLFreeMemberInfo");
  const auto driver = openPuppet<OlapDriver>(puppet, "XQSTEST.DLL");
  CHECK(driver->GetDriverKind() == DriverKind::Server);
  CHECK(GetDatabaseOptions().olderDriverLoaded);
  MemberDescription member{.name = "untouched"};
  bool isTime = false;
  CHECK(driver->SQLFetchMemberInfo(kCubeSession, "Year", "", "Q1", member) == error::notImplemented);
  CHECK(member.name == "untouched");
  CHECK(driver->SQLIsTimeDimension(kCubeSession, "Year", isTime) == 0);
  CHECK(puppet.calls() == "SQLIsTimeDimension");
}

TEST_CASE_FIXTURE(DriverTest, "Lists of names are copied, and go back through their own free entries") {
  using Names = OlapDriver::Names;
  PuppetDriver puppet("x2stest", {1, 55});
  HandedOutTexts list{"East", nullptr, "West"};
  char tabbed[] = "East\t\tWest";
  auto handOut = [&](auto* count, char*** texts) {
    *count = 3;
    *texts = list.texts.data();
  };
  DEFINE_ENTRY(puppet, olap_entry, SQLFetchGenerationNameOfMember,
               [&](auto*, auto*, auto*, char** names, DriverMessage) { *names = tabbed; });
  DEFINE_ENTRY(puppet, olap_entry, SQLFetchLevelNameOfMember,
               [&](auto*, auto*, auto*, char** names, DriverMessage) { *names = tabbed; });
  DEFINE_ENTRY(puppet, olap_entry, SQLFetchMemberListFromLev,
               [&](auto*, auto*, auto* count, char*** names, DriverMessage) { handOut(count, names); });
  DEFINE_ENTRY(puppet, olap_entry, SQLFetchDimUserAttributes,
               [&](SQLSession, auto*, auto* count, char*** names, DriverMessage) { handOut(count, names); });
  DEFINE_ENTRY(puppet, olap_entry, SQLFetchDTSMembers,
               [&](SQLSession, auto* count, char*** names, DriverMessage) { handOut(count, names); });
  DEFINE_ENTRY(puppet, olap_entry, SQLFetchAliasTables,
               [&](SQLSession, auto* count, char*** names, DriverMessage) { handOut(count, names); });
  const auto driver = openPuppet<OlapDriver>(puppet, "XQSTEST.DLL");
  const std::pair<std::string, std::function<ErrorCode(Names&)>> cases[] = {
      {"GenerationNameOfMember",
       [&](Names& n) {
         return driver->SQLFetchGenerationNameOfMember("", nullptr, "Market", n);
       }},
      {"LevelNameOfMember",
       [&](Names& n) {
         return driver->SQLFetchLevelNameOfMember("", nullptr, "Market", n);
       }},
      {"MemberListFromLev",
       [&](Names& n) {
         return driver->SQLFetchMemberListFromLev("Market", "Region", n);
       }},
      {"DimUserAttributes",
       [&](Names& n) {
         return driver->SQLFetchDimUserAttributes(kCubeSession, "Market", n);
       }},
      {"DTSMembers",
       [&](Names& n) {
         return driver->SQLFetchDTSMembers(kCubeSession, n);
       }},
      {"AliasTables",
       [&](Names& n) {
         return driver->SQLFetchAliasTables(kCubeSession, n);
       }},
  };
  for (const auto& [entry, fetch] : cases) {
    Names names{"stale"};
    CHECK(fetch(names) == 0);
    CHECK(names == Names{"East", "", "West"});
    CHECK(puppet.calls() == "SQLFetch" + entry + " SQLFree" + entry);
  }
}

TEST_CASE_FIXTURE(ThreadSafeDriverTest,
                  "Outlines and children are fetched on the server thread with all arguments") {
  PuppetDriver puppet("x2stest", {1, 55});
  HandedOutTexts parents{"Year", "Year"}, quarters{"Q1", "Q2"};
  uint32_t hasChildren[] = {1, 0};
  ExtraMemberInfo spring{.name = "Q1", .generation = 2, .shared = 1}, *members[] = {&spring};
  DEFINE_ENTRY(
      puppet, olap_entry, SQLFetchChildrenOfMember,
      [&](SQLSession session, const char* member, uint32_t* count, char*** names, uint32_t** flags,
          const char* aliasTable, DriverHandle outline, DriverMessage) {
        CHECK(IsDLLServerThread());
        CHECK((session == kCubeSession && member == std::string("Year") && !aliasTable && outline == 8));
        *count = 2;
        *names = quarters.texts.data();
        *flags = hasChildren;
      });
  DEFINE_ENTRY(puppet, olap_entry, SQLFetchPartialOutlineInfo,
               [&](SQLSession, auto*, auto*, uint32_t knownCount, auto* known, uint32_t wantedCount,
                   auto* wanted, uint32_t* pairCount, char*** from, char*** to, uint16_t* memberCount,
                   ExtraMemberInfo*** records, DriverMessage) {
                 CHECK((knownCount == 0 && !known && wantedCount == 2));
                 CHECK((wanted[1]->member == std::string("Q2") && wanted[1]->code == 3));
                 *pairCount = 2;
                 *from = parents.texts.data();
                 *to = quarters.texts.data();
                 *memberCount = 1;
                 *records = members;
               });
  const auto driver = openPuppet<OlapDriver>(puppet, "XQSTEST.DLL");

  std::vector<OlapChild> children;
  CHECK(driver->SQLFetchChildrenOfMember(kCubeSession, 8, "Year", "", children) == 0);
  CHECK(children == std::vector<OlapChild>{{"Q1", true}, {"Q2", false}});
  CHECK(puppet.calls() == "SQLFetchChildrenOfMember SQLFreeChildrenOfMember");

  const OutlineSelection wanted[] = {{"Q1", "Year", 0}, {"Q2", "Year", 3}};
  OutlineInfo outline;
  CHECK(driver->SQLFetchPartialOutlineInfo(kCubeSession, "Year", "", {}, wanted, outline) == 0);
  CHECK(outline.parentsAndChildren == OlapDriver::NamePairs{{"Year", "Q1"}, {"Year", "Q2"}});
  CHECK(outline.members == std::vector<MemberDescription>{{.name = "Q1", .generation = 2, .shared = true}});
  CHECK(puppet.calls() ==
        "SQLFetchPartialOutlineInfo SQLFreeAllParentChildrenInfo SQLFreeAllExtraMemberInfo");
}

TEST_CASE_FIXTURE(DriverTest, "Opening a table tells the driver the OLAP options") {
  DatabaseOptionsGroup& options = GetDatabaseOptions();
  options.IndentGenOffset = 3;
  options.OlapDeciamlsReturn = 4;
  options.SuppressZero = true;
  options.NRecordsThreshold = 60;
  SQLOpenOptions told;
  PuppetDriver puppet("x2stest", {1, 55});
  DEFINE_ENTRY(puppet, sql_entry, SQLOpenTableEx,
               [&](SQLSession, auto* logOn, auto...) { told = *logOn->openOptions; });
  SQLServerLogOnBlock logOn;
  OpenedDataFile opened;
  CHECK(openPuppet<OlapDriver>(puppet, "XQSTEST.DLL")
            ->SQLOpenDataFileIfRecognized(kCubeSession, logOn, {"Sales"}, opened) == 0);
  CHECK(std::vector<int>{told.recordsThreshold, told.indentGenOffset, told.olapDecimals, told.suppressMissing,
                         told.suppressZero, told.storeOutline} == std::vector{60, 3, 4, 0, 1, 1});
}
