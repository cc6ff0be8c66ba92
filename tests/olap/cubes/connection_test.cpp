// Cubes of a report, opened through the component over a star schema, and through one that plays a part.
#include "framework/base/error.h"
#include "olap/cubes/cube_info.h"
#include "olap/cubes/database_manager.h"
#include "platform/com/bstr.h"
#include "platform/com/class_factory.h"
#include "plugins/olap/x2molap/served.h"
#include "support/star.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

// The name is in lower case on purpose of no test in particular, yet the cube opens and its log-on
// texts say "Sales".
OlapCubeTexts salesOf(const Star& star) {
  return {.driverPath = kOlapManagerLibrary, .databaseName = star.definition, .cubeName = "sales"};
}

// What the component has told of the last failure.
std::string reason() {
  // Reads the error kept for the whole component, so it belongs right after the call that failed.
  return QMGetCurrentError()->GetRootMessage();
}

// A server whose one cube cannot be activated.
struct FaultyCube : molap::Served<IOlapCube> {
  HRESULT GetDimensions(IOlapDimensions**) override { return E_FAIL; }
  HRESULT GetName(BSTR* out) override { return molap::giveText("Sales", out); }
  HRESULT GetDimension(const char16_t*, IOlapDimension**) override { return E_FAIL; }
  // The cube can be handed out, and only this later step fails, so opening has to check both.
  HRESULT Activate(int16_t) override { return E_FAIL; }
};
struct PlayedConnection : molap::Served<IOlapConnection> {
  HRESULT GetCubes(IOlapCubes**) override { return E_FAIL; }
  HRESULT GetName(BSTR* out) override { return molap::giveText("shop", out); }
  // Gives a new faulty cube whatever name is asked for.
  HRESULT OpenCube(const char16_t*, IOlapCube** out) override { return molap::give<FaultyCube>(out); }
};

// These are globals because the class factory makes the component, and the tests have no pointer
// to it through which to set or read them.
int componentsMade = 0;
std::string lastRequest;
HRESULT opening = S_OK;

using ServedComponent = molap::Served<IOlapDatabaseManager, IOlapManagerSetup, IOlapDatabaseOpener>;
struct PlayedComponent : ServedComponent {
  PlayedComponent() { ++componentsMade; }
  HRESULT GetDatabaseTypes(IOlapDatabaseTypes**) override { return E_FAIL; }
  HRESULT SetMode(int32_t) override {
    isReady = true;
    return S_OK;
  }
  // Withholds the opener until SetMode was called, so a caller that asks for it too early gets
  // E_NOINTERFACE. Other interfaces are answered as usual.
  HRESULT ExternalQueryInterface(const GUID& iid, void** out) override {
    return iid == IOlapDatabaseOpener::iid && !isReady ? E_NOINTERFACE
                                                       : ServedComponent::ExternalQueryInterface(iid, out);
  }
  HRESULT OpenDatabase(const char16_t* name, const char16_t* library, const char16_t* type,
                       const char16_t* connectionString, const char16_t* credentials, int32_t flags, BSTR*,
                       BSTR*, IOlapConnection** out) override {
    // Notes the request before the status is looked at, so that failed openings are recorded too.
    // Each text is followed by a bar and the flags come last, as in
    // "shop|x2molap.dll|Star|...|17".
    lastRequest.clear();
    for (const char16_t* text : {name, library, type, connectionString, credentials})
      lastRequest += molap::textOf(text) + "|";
    lastRequest += std::to_string(flags);
    return failed(opening) ? opening : molap::give<PlayedConnection>(out);
  }
  bool isReady = false;  // It opens databases only once its mode is set.
};

// While this lives, the class of the component is registered.
struct Registered {
  static constexpr ClassEntry kClasses[] = {creatable<PlayedComponent>("Played", kOlapManagerClass)};
  Registered() {
    // Lets go of a component that an earlier test may have left in the manager; otherwise that one
    // could be used instead of the one registered here.
    OLAPDatabaseManager::ReleaseInterfaces();
    registerClasses(kClasses);
    componentsMade = 0;
    opening = S_OK;
  }
  ~Registered() {
    // Revoked first and released afterwards, so that the played class can no longer be made once
    // the manager has dropped its component.
    revokeClasses(kClasses);
    OLAPDatabaseManager::ReleaseInterfaces();
  }
};

}  // namespace

TEST_CASE("A cube is opened when it is first needed, and says what is missing") {
  const Star star;
  RDOlapCubeInfo sales(salesOf(star));
  ComPtr<IOlapCube> cube, again;
  ComPtr<IOlapDimension> dimension;
  // Nothing has opened the cube so far; looking for a dimension does it.
  REQUIRE(sales.FindDimension("Region", dimension) == 0);
  CHECK(sales.FindDimension("Customer", dimension) == error::dimensionNotFound);
  // The pointer held Region before, so a failed search has to clear it and not leave the old
  // dimension.
  CHECK_FALSE(dimension);
  CHECK(sales.FindCube(cube) == 0);
  CHECK(sales.FindCube(again) == 0);
  CHECK(cube == again);
  std::vector<std::string> names;
  CHECK(sales.GetDimensionNames(names) == 0);
  CHECK(names == std::vector<std::string>{"Region", "Date", "Product", "Measures"});

  OlapLogOnTexts logOn;
  CHECK(sales.GetLogOnInfo(logOn) == 0);
  CHECK(logOn.library == "XQSOLAP.DLL");
  CHECK(logOn.server == star.definition);
  CHECK(logOn.database == "Sales");
  DBSessionHandle session = 0;
  CHECK(sales.LogOnToServer("xqsnone.dll", session) == error::olapDllNotOpened);
  CHECK(session == kNoSession);

  OlapCubeTexts texts = salesOf(star);
  texts.cubeName = "Costs";
  CHECK(RDOlapCubeInfo(texts).FindCube(cube) == error::cubeNotOpened);
  CHECK(reason().find("\"Costs\"") != std::string::npos);
  // The cube name is still the wrong one, but the database is opened first, and so its error is
  // the one told.
  texts.databaseName = "/none/shop.cube";
  CHECK(RDOlapCubeInfo(texts).FindCube(cube) == error::olapDatabaseNotOpened);
  CHECK(reason() == "There is no definition of cubes \"/none/shop.cube\".");
}

TEST_CASE("A test of the connection leaves the open cube alone, and notices that the database is gone") {
  Star star;
  RDOlapCubeInfo sales(salesOf(star));
  ComPtr<IOlapCube> cube, again;
  REQUIRE(sales.FindCube(cube) == 0);
  CHECK(sales.TestConnection() == 0);
  // Empties the definition, so that a test which really reads it again must fail, while the cube
  // opened earlier goes on being handed out.
  writeFile(star.definition, "");
  CHECK(sales.TestConnection() != 0);
  CHECK(sales.FindCube(again) == 0);
  CHECK(cube == again);
}

TEST_CASE("A registered component is made once, and gets the parts of a connection") {
  const Registered component;
  // The driver path is split at the double backslash into library and type. The quote in the user
  // name comes out doubled within the credentials, as an"na becomes USR="an""na".
  RDOlapCubeInfo cube({.driverPath = "x2molap.dll\\\\Star",
                       .databaseName = "shop",
                       .cubeName = "Sales",
                       .userName = "an\"na",
                       .connectionString = "A=\"1\""});
  ComPtr<IOlapConnection> connection;
  CHECK(cube.TestConnection() == 0);
  CHECK(lastRequest == "shop|x2molap.dll|Star|A=\"1\"|USR=\"an\"\"na\"|17");
  cube.SetPassword("secret");
  CHECK(cube.TestConnection() == 0);
  CHECK(lastRequest == "shop|x2molap.dll|Star|A=\"1\"|USR=\"an\"\"na\";PWD=\"secret\"|17");
  // Two connection tests have run by now, so the manager must have kept the component from the
  // first.
  CHECK(componentsMade == 1);

  // A cancelled opening has an answer of its own. For other failures the answer depends on whether
  // a database was named: "shop" gives olapDatabaseNotOpened, an empty name olapOpenFailed.
  const struct {
    HRESULT status;
    const char* database;
    ErrorCode answer;
  } failures[] = {{kOlapCancelled, "shop", error::userCancelled},
                  {E_FAIL, "shop", error::olapDatabaseNotOpened},
                  {E_FAIL, "", error::olapOpenFailed}};
  for (const auto& [status, database, answer] : failures) {
    opening = status;
    CHECK(RDOlapCubeInfo({.databaseName = database}).Connect(connection) == answer);
  }
}

TEST_CASE("A cube that cannot be activated fails each time") {
  const Registered component;
  RDOlapCubeInfo sales({.cubeName = "Sales"});
  ComPtr<IOlapCube> cube;
  // The second round matters: a cube kept in spite of its failed activation would be handed out
  // there as if it were open.
  for (int i = 0; i < 2; ++i) CHECK(sales.FindCube(cube) == error::cubeNotOpened);
  CHECK_FALSE(cube);
}

TEST_CASE("Drivers that older reports name have other names now") {
  const struct {
    const char *stored, *now;
  } cases[] = {{"xqmtarnis.dll", "XQMOLAP.DLL"},
               {"X2STARNIS.DLL", "XQSOLAP.DLL"},
               {"x2mtarnis.dll\\\\Star", "XQMOLAP.DLL\\\\Star"},
               {"XQSOLAP.DLL", "XQSOLAP.DLL"},
               {"X", "X"}};
  // Only the library part is replaced, in whatever letter case it was stored; what follows the
  // double backslash stays. Names not known as old ones, even one as short as "X", come back
  // unchanged.
  for (const auto& [stored, now] : cases) CHECK(OLAPDatabaseManager::MapDriverName(stored) == now);
}
