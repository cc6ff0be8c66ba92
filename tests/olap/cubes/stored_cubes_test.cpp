// Which cubes a report has, and how it stores them.
#include <filesystem>

#include "cube_report.h"
#include "framework/objects/record_form.h"
#include "olap/cubes/cube_info.h"
#include "report/document/reimport.h"
#include "support/saved_report.h"
#include "support/stored.h"
#include "support/test_pch.h"
#include "support/test_report.h"

using namespace vr;
using stored::hex;

namespace {

// The cube that most tests start from. They change one text in a copy to see whether it still
// counts as the same cube.
const OlapCubeTexts kSales{.driverPath = "x2molap.dll", .databaseName = "shop.cube", .cubeName = "Sales"};

OlapCubeTexts sales(const std::string& connectionString) {
  OlapCubeTexts texts = kSales;
  texts.connectionString = connectionString;
  return texts;
}

// The texts as the clipboard gets them. One test searches these bytes for a password, another
// reads them back through CopyCubeInfo.
std::string clipboardForm(RDOlapCubeInfo& cube) {
  return stored::asArchive([&](QMArchive& archive) {
    FieldSink sink(archive);
    return cube.TransferTexts(sink);
  });
}

}  // namespace

TEST_CASE("Connection strings agree whatever their order, user and letter case") {
  // Values agree in any letter case, keys only exactly. A further pair counts even if its value is
  // empty, but a user doesn't, nor does text without an equals sign. The two sides can't be
  // swapped: a password in the own string is passed over, while one that only the other string has
  // makes them differ.
  const struct {
    const char *own, *other;
    bool same;
  } cases[] = {
      {"A=\"1\";B=\"x\"", "B=\"X\";A=\"1\"", true},
      {"A=\"1\"", "A=\"1\";USR=\"anna\"", true},
      {"A=\"1\"", "A=\"2\"", false},
      {"A=\"1\"", "A=\"1\";B=\"\"", false},
      {"A=\"1\"", "a=\"1\"", false},  // keys are taken as they are
      {"A=\"1\";PassWord=\"s\"", "A=\"1\"", true},
      {"A=\"1\"", "A=\"1\";PASSWORD=\"s\"", false},
      {"A=\"1\";rest", "A=\"1\";other", true},  // no pairs
  };
  for (const auto& [own, other, same] : cases) {
    INFO(own, " and ", other);
    CHECK(RDOlapCubeInfo::SameConnectionString(own, other) == same);
  }
}

TEST_CASE("A report has each cube once, for as long as it is used") {
  TestReport report;
  RDOLAPCubeManager& cubes = report.definition().GetCubeManager();
  // AddCube returns the manager's own object. Holding a reference to it is what makes the cube
  // used, and so keeps it when RemoveUnused is called.
  const Ref<RDOlapCubeInfo> used(&cubes.AddCube(RDOlapCubeInfo(kSales)));
  OlapCubeTexts same = kSales, other = kSales, otherType = kSales;
  // Neither the letter case of the cube's name nor this other name of the driver makes another
  // cube. What follows the driver's path does, as otherType shows.
  same.cubeName = "SALES";
  same.driverPath = "xqmolap.dll";
  other.cubeName = "Costs";
  otherType.driverPath += "\\\\Star";
  CHECK(&cubes.AddCube(RDOlapCubeInfo(same)) == used.get());
  CHECK(&cubes.AddCube(RDOlapCubeInfo(other)) != used.get());
  CHECK(&cubes.AddCube(RDOlapCubeInfo(otherType)) != used.get());
  // Four cubes were added, but the second was found to be the first.
  CHECK(cubes.GetCubeInfos().size() == 3);
  cubes.RemoveUnused();
  CHECK(cubes.GetCubeInfos() == std::vector{used});
}

TEST_CASE("Definitions whose names differ in letter case only are two databases") {
  const TestFolder folder;
  // Both files are created, which takes a file system that tells the two names apart. The cube's
  // name, by contrast, is compared without regard to letter case.
  for (const char* name : {"shop.cube", "Shop.cube"}) writeFile(folder / name, "");
  TestReport report;
  RDOLAPCubeManager& cubes = report.definition().GetCubeManager();
  const auto cubeOf = [&](const std::string& path) {
    OlapCubeTexts texts = kSales;
    texts.databaseName = path;
    return &cubes.AddCube(RDOlapCubeInfo(texts));
  };
  CHECK(cubeOf(folder / "shop.cube") != cubeOf(folder / "Shop.cube"));
  CHECK(cubeOf(folder / "shop.cube") == cubeOf(folder / "shop.cube"));
}

TEST_CASE("No password is stored, neither in a report nor on the clipboard") {
  // Both keys are recognised in any letter case, and the pair goes together with its semicolon. In
  // the third case the doubled quote belongs to the value, so the value ends only after "cret",
  // and nothing of it may remain.
  const struct {
    const char *given, *kept;
  } cases[] = {
      {"A=\"1\";PASSWORD=\"secret\";B=\"2\"", "A=\"1\";B=\"2\""},
      {"A=\"1\";pwd=\"secret\"", "A=\"1\""},
      {"PassWord=\"se\"\"cret\";PWD=\"secret\";B=\"2\"", "B=\"2\""},
      {"A=\"1\";Pwd=secret", "A=\"1\""},  // no pair, but a password
  };
  TestReport report;
  RDOLAPCubeManager& cubes = report.definition().GetCubeManager();
  for (const auto& [given, kept] : cases) {
    const Ref<RDOlapCubeInfo> cube(&cubes.AddCube(RDOlapCubeInfo(sales(given))));
    // A second way for the password to get in, beside the connection string.
    cube->SetPassword("secret");
    std::string bytes;
    CHECK(report.write(bytes, [&](QMTSLVStream& stream) { return cubes.SaveTSLV(stream); }) == 0);
    // Looks for "cret" and not for "secret", because the value with the doubled quote would
    // otherwise slip through.
    CHECK(bytes.find("cret") == bytes.npos);
    // The cube itself has lost the password too, not just the bytes.
    CHECK(cube->GetTexts().connectionString == kept);

    // This cube never belongs to a manager, so the clipboard must leave out the password without
    // the manager's help.
    RDOlapCubeInfo copied(sales(given));
    copied.SetPassword("secret");
    CHECK(clipboardForm(copied).find("cret") == std::string::npos);
  }
}

TEST_CASE("A report's cubes are stored as a list, without those that nobody uses") {
  TestReport report, other;
  RDOLAPCubeManager& cubes = report.definition().GetCubeManager();
  // Only two texts are given, so the others are stored as missing, each as four zero bytes.
  const Ref<RDOlapCubeInfo> used(&cubes.AddCube(RDOlapCubeInfo({.databaseName = "db", .cubeName = "Ö"})));
  // Nobody holds this one, so it must not appear in the bytes.
  cubes.AddCube(RDOlapCubeInfo(kSales));
  std::string bytes;
  REQUIRE(report.write(bytes, [&](QMTSLVStream& stream) { return cubes.SaveTSLV(stream); }) == 0);
  const std::string none = hex("00 00 00 00"), list = hex("50 68 02 00 01"), end = hex("10 69 10 65");
  // The length 22 is 34 in decimal: five missing texts of 4 bytes make 20, and "db" and "Ö" take 4
  // + 3 bytes each, counting their final zero. Ö has two bytes here.
  CHECK(bytes == list + hex("90 6A 00 22") + none + none + none + hex("00 00 00 03") + "db" + '\0' +
                     hex("00 00 00 03") + "Ö" + '\0' + none + none + end);

  RDOLAPCubeManager& read = other.definition().GetCubeManager();
  CHECK(other.read(bytes, [&](QMTSLVStream& stream) { return read.ReadTSLV(stream); }) == 0);
  REQUIRE(read.GetCubeInfos().size() == 1);
  CHECK(read.GetCubeInfos()[0]->Matches(*used));

  const struct {
    std::string bytes;
    ErrorCode answer;
  } damaged[] = {
      {hex("70 68 07 01 02 00 00") + end, error::unsupportedVersion},
      {hex("10 65"), error::recordNotFound},
      {list + end, error::recordNotFound},  // a cube is missing
  };
  for (const auto& [bytes, answer] : damaged) {
    // A new manager for each case, so that nothing read from one damaged list is left for the
    // next.
    RDOLAPCubeManager fresh;
    CHECK(other.read(bytes, [&](QMTSLVStream& stream) { return fresh.ReadTSLV(stream); }) == answer);
  }
}

TEST_CASE("A copied cube is found in the report, or added") {
  TestReport report;
  RDOLAPCubeManager& cubes = report.definition().GetCubeManager();
  RDOlapCubeInfo copied(kSales);
  const std::string bytes = clipboardForm(copied);
  OlapCube *first = nullptr, *second = nullptr;
  // The same bytes are pasted twice. The first time adds the cube, the second must find it and
  // answer with the same object.
  for (OlapCube** cube : {&first, &second})
    CHECK(stored::fromArchive(bytes,
                              [&](QMArchive& archive) { return cubes.CopyCubeInfo(archive, *cube); }) == 0);
  CHECK(first);
  CHECK(first == second);
  CHECK(cubes.GetCubeInfos()[0]->Matches(copied));
}

TEST_CASE("The definition of a grid's cube is found where it was moved with the report") {
  const TestFolder there;
  {
    CubeReport report;
    report.dimension("Region");
    must(report.document().DoSave(there / "sales.rpt", true));
    // The definition now lies beside the report, but under a name that the report doesn't know.
    std::filesystem::rename(report.star.definition, there / "moved.cube");
  }
  // Opens the report anew for each call, as the definition is looked for on opening. The name is
  // returned by value and so outlives the opened report.
  const auto cubeOf = [&] {
    const auto opened = FiledReport::open(there / "sales.rpt");
    return opened->definition().GetCubeManager().GetCubeInfos().at(0)->GetTexts().databaseName;
  };
  // Lying in the same folder is not enough. The definition is found only once it has its old file
  // name again.
  CHECK(!cubeOf().starts_with(there / ""));
  std::filesystem::rename(there / "moved.cube", there / "shop.cube");
  CHECK(cubeOf() == there / "shop.cube");

  const TestFolder elsewhere;
  // The outer report lies in another folder, which has no definition. The search must start from
  // the subreport's own file.
  const auto outer = FiledReport::empty();
  must(outer->DoSave(elsewhere / "outer.rpt", true));
  RDReportDocument* inner = nullptr;
  must(OpenAsSubreport(*outer, there / "sales.rpt", inner));
  CHECK(inner->GetReportDefinition()->GetCubeManager().GetCubeInfos().at(0)->GetTexts().databaseName ==
        there / "shop.cube");
}

TEST_CASE("Definitions of one name that have moved with the report each stay with their cube") {
  const TestFolder root;
  TestReport report, moved;
  // Holds both cubes, since those without a user would not be saved.
  std::vector<Ref<RDOlapCubeInfo>> used;
  for (const std::string year : {"2023", "2024"}) {
    std::filesystem::create_directories(root / ("second/" + year));
    writeFile(root / ("second/" + year + "/shop.cube"), "");
    OlapCubeTexts texts = kSales;
    // This folder is never created, so both stored paths lead nowhere, and the definitions can be
    // found only under "second".
    texts.databaseName = root / ("first/" + year + "/shop.cube");
    used.emplace_back(&report.definition().GetCubeManager().AddCube(RDOlapCubeInfo(texts)));
  }
  std::string bytes;
  must(report.write(bytes,
                    [&](QMTSLVStream& to) { return report.definition().GetCubeManager().SaveTSLV(to); }));
  RDOLAPCubeManager& cubes = moved.definition().GetCubeManager();
  // Must come before reading, as this path tells where the report lies now. Its folder has a
  // shop.cube of its own, which would suit both cubes by file name. The folder of the year has to
  // decide: first/2023 becomes second/2023, although the report lies in second/2024.
  moved.document().SetPathName(root / "second/2024/list.rpt", /*addToRecentFiles=*/false);
  must(moved.read(bytes, [&](QMTSLVStream& from) { return cubes.ReadTSLV(from); }));
  REQUIRE(cubes.GetCubeInfos().size() == 2);
  CHECK(cubes.GetCubeInfos()[0]->GetTexts().databaseName == root / "second/2023/shop.cube");
  CHECK(cubes.GetCubeInfos()[1]->GetTexts().databaseName == root / "second/2024/shop.cube");
}

TEST_CASE("The cubes of an older report get the present names of their drivers") {
  // The archive numbers classes and objects in one sequence, and later mentions use the number.
  // The report is 1, the manager's class 2 and the manager itself 3, which is how the cube refers
  // to it.
  const std::string version = hex("00 05"), report = hex("01 00"), manager = hex("03 00"),
                    none = hex("01 00");
  // The length goes into a single byte, so this suits short texts only.
  const auto text = [](const std::string& text) {
    return hex("00 00") + char(text.size()) + text;
  };
  // Seven texts in the same order as in the newer record above: the driver third, then the
  // database and the cube.
  const std::string cube = stored::newClass("RDOlapCubeInfo") + version + manager + none + none +
                           text("x2mtarnis.dll") + text("db") + text("Sales") + none + none;
  const std::string bytes =
      stored::newClass("RDOLAPCubeManager") + version + report + hex("01 00 00 00") + cube;
  TestReport older;
  RDOLAPCubeManager& cubes = older.definition().GetCubeManager();
  CHECK(stored::fromArchive(bytes, [&](QMArchive& archive) {
          // Gives the report number 1 before anything is read. Without it the reference back to
          // the report would find nothing, and the numbers after it would shift.
          archive.MapObject(&older.definition());
          return cubes.LoadFromArchive(archive);
        }) == 0);
  REQUIRE(cubes.GetCubeInfos().size() == 1);
  CHECK(cubes.GetCubeInfos()[0]->GetTexts().driverPath == "XQMOLAP.DLL");
  CHECK(cubes.GetCubeInfos()[0]->GetTexts().cubeName == "Sales");
}
