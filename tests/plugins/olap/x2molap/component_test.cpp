// The component as grids use it: opened from its file, and asked by its interfaces only.
#include <doctest/doctest.h>

#include "olap/component_api.h"
#include "platform/com/bstr.h"
#include "platform/com/com_ptr.h"
#include "platform/com/error_info.h"
#include "platform/com/interfaces.h"
#include "platform/system/library.h"
#include "platform/window/file_dialog.h"
#include "platform/window/image_list.h"
#include "platform/window/script.h"
#include "platform/window/standard_dialogs.h"
#include "support/star.h"

using namespace vr;

namespace {

// Goes the way of any COM client: the library's DllGetClassObject gives a class factory, the
// factory makes the manager, and the manager is asked for the interface I. A failing step ends the
// test case, as REQUIRE throws.
template <class I>
ComPtr<I> manager() {
  // Static, so that the library stays loaded after the return; the code of the objects handed out
  // lies in it.
  static const Library library(kOlapManagerLibrary);
  auto* entry = library.entry<HRESULT(const GUID&, const GUID&, void**)>("DllGetClassObject");
  REQUIRE(bool(entry));
  ComPtr<IClassFactory> factory;
  REQUIRE(entry(kOlapManagerClass, IClassFactory::iid, factory.outVoid()) == S_OK);
  ComPtr<IOlapDatabaseManager> made;
  REQUIRE(factory->CreateInstance(nullptr, IOlapDatabaseManager::iid, made.outVoid()) == S_OK);
  return made.as<I>();
}

// Runs a getter that fills a BSTR and returns its text. The Bstr owns the string, so callers have
// nothing to free.
template <class Get>
std::string text(Get get) {
  Bstr text;
  REQUIRE(get(text.out()) == S_OK);
  return text.text();
}
std::string nameOf(IOlapMember& member) {
  return text([&](BSTR* out) { return member.GetName(out); });
}

// Opens a database in the constructor and keeps all that the call answers. The status is stored
// and not required to be good, so that tests can also look at failures and at a cancelled dialog.
struct Opened {
  Opened(const std::string& name, const std::string& connectionText, const std::string& credentials = "") {
    status = manager<IOlapDatabaseOpener>()->OpenDatabase(
        Bstr(name).get(), u"x2molap.dll", u"Star schema", Bstr(connectionText).get(), Bstr(credentials).get(),
        kOlapOpenStored | kOlapOpenAlways, newName.out(), newConnectionText.out(), connection.out());
  }
  // Needs a successful opening, since it uses the connection unchecked. The name is given in lower
  // case, while the cube is called "Sales".
  ComPtr<IOlapCube> cube() {
    ComPtr<IOlapCube> cube;
    REQUIRE(connection->OpenCube(u"sales", cube.out()) == S_OK);
    REQUIRE(cube->Activate(1) == S_OK);
    return cube;
  }
  HRESULT status;
  Bstr newName, newConnectionText;
  ComPtr<IOlapConnection> connection;
};

ComPtr<IOlapDimension> dimension(IOlapCube& cube, const char16_t* name) {
  ComPtr<IOlapDimension> dimension;
  REQUIRE(cube.GetDimension(name, dimension.out()) == S_OK);
  return dimension;
}

struct Chosen {
  const char16_t* uniqueName;  // null: all members
  OlapRelation relation = OlapRelation::Member;
};
// Builds a filter as the union of the chosen members. For a null name no field filter is made, and
// Add gets a null pointer with a count of 0 in place of one field.
ComPtr<IOlapMemberFilter> filter(IOlapDimension& dimension, std::initializer_list<Chosen> members) {
  ComPtr<IOlapMemberFilter> filter;
  REQUIRE(dimension.NewMemberFilter(filter.out()) == S_OK);
  for (const Chosen& chosen : members) {
    ComPtr<IOlapFieldFilter> field;
    if (chosen.uniqueName) {
      REQUIRE(filter->NewFieldFilter(field.out()) == S_OK);
      REQUIRE(field->Set(chosen.uniqueName, int32_t(chosen.relation)) == S_OK);
    }
    REQUIRE(filter->Add(field.get(), field ? 1 : 0) == S_OK);
  }
  return filter;
}

// Collects the members in the order in which the enumerator gives them, which the callers compare.
std::vector<ComPtr<IOlapMember>> enumerated(IOlapDimension& dimension, IOlapMemberFilter* filter) {
  ComPtr<IOlapMemberEnumerator> enumerator;
  REQUIRE(dimension.EnumerateMembers(filter, enumerator.out()) == S_OK);
  std::vector<ComPtr<IOlapMember>> members;
  // One member is fetched at a time until Next answers something other than S_OK. The vector takes
  // its own reference to each before the variable is filled again.
  for (ComPtr<IOlapMember> member; enumerator->Next(1, member.out()) == S_OK;) members.push_back(member);
  return members;
}

std::string names(const std::vector<ComPtr<IOlapMember>>& members) {
  std::string text;
  for (const auto& member : members) text += (text.empty() ? "" : ", ") + nameOf(*member);
  return text;
}

// Walks the tree as a grid does, from the first child on by siblings, and returns the names in
// that order. With filtered set, the filter last given to the dimension's SetFilter decides what
// is seen.
std::string children(IOlapDimension& dimension, IOlapMember& of, bool filtered) {
  std::vector<ComPtr<IOlapMember>> members;
  ComPtr<IOlapMember> member;
  HRESULT h = dimension.GetFirstChild(&of, filtered, member.out());
  while (h == S_OK) {
    members.push_back(member);
    // A separate pointer receives the sibling, because the current member is still an argument of
    // the same call.
    ComPtr<IOlapMember> next;
    h = dimension.GetNextSibling(member.get(), filtered, next.out());
    member = next;
  }
  // The loop also stops at an error; only S_FALSE is the proper end of the siblings.
  CHECK(h == S_FALSE);
  return names(members);
}

}  // namespace

TEST_CASE("A grid's cells come by its members") {
  Star star;
  // The Opened object dies at the end of this line, so the cube must go on working without the
  // test holding the connection.
  const auto cube = Opened(star.definition, "").cube();
  const auto regions = dimension(*cube, u"Region"), dates = dimension(*cube, u"date");
  // Selects Germany itself and its children. The two paths differ in case and must still find the
  // same member.
  const auto rows =
      filter(*regions, {{u"\\\\Region\\\\Germany"}, {u"\\\\region\\\\GERMANY", OlapRelation::Children}});
  const auto years = filter(*dates, {{u"\\\\Date", OlapRelation::Children}});

  const auto query = cube.as<ODBECube2>();
  ComPtr<IOlapSliceSpec> wanted;
  REQUIRE(query->CreateNewSliceSpecObject(wanted.out()) == S_OK);
  REQUIRE(wanted->AddSliceDimFilter(int32_t(OlapAxis::Rows), rows.get()) == S_OK);
  REQUIRE(wanted->AddSliceDimFilter(int32_t(OlapAxis::Columns), years.get()) == S_OK);
  CHECK(failed(wanted->AddSliceDimFilter(int32_t(OlapAxis::Columns), years.get())));  // once only
  ComPtr<IOlapStrings> measure;
  REQUIRE(query->CreateNewStringCollectionObject(measure.out()) == S_OK);
  REQUIRE(measure->AddString(u"Most") == S_OK);
  // The measure is fixed on the slice axis, so a cell needs only a region and a year to be
  // complete.
  REQUIRE(wanted->AddSliceDim(u"Measures", int32_t(OlapAxis::Slice), measure.get()) == S_OK);
  ComPtr<IOlapCellValues> values;
  REQUIRE(query->GetCellValues(wanted.get(), values.out()) == S_OK);
  ComPtr<IOlapCellSpec> cell;
  CHECK(failed(values->NewCellSpec(cell.out())));  // Nothing has been read yet.
  REQUIRE(values->Retrieve() == S_OK);
  REQUIRE(values->NewCellSpec(cell.out()) == S_OK);

  const auto regionMembers = enumerated(*regions, rows.get()), yearMembers = enumerated(*dates, years.get());
  // Children come before their parent, so the total of Germany follows its cities.
  CHECK(names(regionMembers) == "Halle (Saale), Köln, Germany");
  CHECK(names(yearMembers) == "2023, 2024");
  // Each cell is compared with the same maximum computed straight from the facts. For Köln and
  // 2024 the condition is city.name = 'Köln' AND year = 2024; Germany is a total, so it is matched
  // by country.
  for (const auto& region : regionMembers)
    for (const auto& year : yearMembers) {
      const std::string name = nameOf(*region);
      const std::string condition = name == "Germany" ? "country = 'Germany'" : "city.name = '" + name + "'";
      const auto expected = star.database.query("SELECT max(amount) FROM " + std::string(kStarFacts) +
                                                " WHERE " + condition + " AND year = " + nameOf(*year));
      double value = 0;
      CHECK(cell->AddMember(region.get()) == S_OK);
      // With a region but no year the position is incomplete, which is answered by a code of its
      // own and not by a value.
      CHECK(cell->GetValue(&value) == kOlapNoCell);
      CHECK(cell->AddMember(year.get()) == S_OK);
      REQUIRE(cell->GetValue(&value) == S_OK);
      CHECK(value == std::stod(expected[0][0]));
      // The same cell object serves all rounds, so both members must be taken out before the next
      // pair is added.
      CHECK(cell->RemoveMember(region.get()) == S_OK);
      CHECK(cell->RemoveMember(year.get()) == S_OK);
    }
}

TEST_CASE("A tree shows the members below the root, and with a filter only the way to what it selects") {
  const Star star;
  const auto cube = Opened(star.definition, "").cube();
  const auto regions = dimension(*cube, u"Region"), measures = dimension(*cube, u"Measures");
  // Gives the root, which is the starting point of a walk and not itself a visible member.
  const auto top = [](IOlapDimension& dimension) {
    int16_t hasHierarchy = 0;
    ComPtr<IOlapMember> root;
    REQUIRE(dimension.GetRoot(&hasHierarchy, root.out()) == S_OK);
    CHECK(hasHierarchy == 1);
    return root;
  };
  CHECK(children(*measures, *top(*measures), false) == "Amount, Orders, Least, Most, Mean");
  // The only child of this root is the total of all regions; the countries lie one step further
  // down.
  CHECK(children(*regions, *top(*regions), false) == "Region");

  ComPtr<IOlapMember> total;
  REQUIRE(regions->GetFirstChild(top(*regions).get(), 0, total.out()) == S_OK);
  CHECK(children(*regions, *total, false) == "France, Germany, Luxembourg, USA, Region Unassigned");
  // One member is given by its path, the other by its bare name with trailing blanks.
  const auto some = filter(*regions, {{u"\\\\Region\\\\USA"}, {u"Köln  "}});  // as a padded column has it
  REQUIRE(regions->SetFilter(some.get(), 3) == S_OK);
  // Germany was not selected, but it is on the way to Köln and so has to be shown; countries that
  // lead to nothing selected are left out.
  CHECK(children(*regions, *total, true) == "Germany, USA");
  int16_t first = 0, count = 0;
  CHECK(some->GetGenerationRange(&first, &count) == S_OK);
  // A first generation and a count, not a first and a last: USA is in generation 2 and Köln in
  // generation 3.
  CHECK(std::pair(first, count) == std::pair<int16_t, int16_t>(2, 2));
  ComPtr<IOlapMember> member;
  REQUIRE(some->GetFirstMember(member.out()) == S_OK);
  CHECK(text([&](BSTR* out) { return member->GetUniqueName(out); }) == "\\\\Region\\\\Germany\\\\Köln");
  // USA is the second and last member, so the next call has to answer S_FALSE.
  REQUIRE(some->GetNextMember(member.out()) == S_OK);
  CHECK(some->GetNextMember(member.out()) == S_FALSE);
  CHECK(failed(regions->GetMember(u"\\\\Region\\\\Spain", member.out())));
  // The failed call leaves its message as COM error information, which is fetched here.
  CHECK(takeErrorInfo().description == "The dimension \"Region\" has no member \"\\\\Region\\\\Spain\".");
}

TEST_CASE("Names of generations lead to their numbers and back") {
  const Star star;
  const auto cube = Opened(star.definition, "").cube();
  const auto regions = dimension(*cube, u"Region");
  // Levels count from 0 and generations from 1, so "Region, Level 0" is generation 1. Region has
  // three generations, which makes Level 3 one too many. Trailing characters, another dimension's
  // name and a bare dimension name are refused as well.
  const struct {
    const char16_t* name;
    int16_t generation, isLevel;  // 0: it is none
  } cases[] = {
      {u"Region, Level 0", 1, 1}, {u"region, gen 3", 3, 0},  {u"Region, Level 3", 0, 0},
      {u"Region, Gen 0", 0, 0},   {u"Region, Gen 2x", 0, 0}, {u"Date, Gen 1", 0, 0},
      {u"Region", 0, 0},
  };
  for (const auto& [name, generation, isLevel] : cases) {
    int16_t foundGeneration = 0, foundLevel = 0;
    CHECK(succeeded(regions->ParseGenerationName(name, &foundGeneration, &foundLevel)) == (generation > 0));
    // For a refused name both results must be 0, not something half parsed.
    CHECK(foundGeneration == generation);
    CHECK(foundLevel == isLevel);
  }
  // The second argument picks the form: generation 3 is Level 2 when it is 1, and Gen 3 when it is
  // 0.
  CHECK(text([&](BSTR* out) { return regions->GetGenerationName(3, 1, out); }) == "Region, Level 2");
  CHECK(text([&](BSTR* out) { return regions->GetGenerationName(3, 0, out); }) == "Region, Gen 3");
}

TEST_CASE("A connection is opened again by what it answers, which holds no password") {
  const Star star;
  // FILE in the connection text names the definition, and it wins over the name "OLAP Cube" passed
  // beside it.
  const std::string file = "FILE=\"" + star.definition + "\"";
  // A password stands both in the connection text, in mixed case, and in the credentials; neither
  // may come back.
  Opened first("OLAP Cube", "A=\"1\";PassWord=\"secret\";" + file, "USR=\"an\"\"na\";PWD=\"secret\"");
  REQUIRE(first.status == S_OK);
  CHECK(first.newName.text() == star.definition);
  // FILE is gone because the new name now holds the path. The user has moved in from the
  // credentials with the doubled quotes kept, and unknown parts such as A remain.
  CHECK(first.newConnectionText.text() == "A=\"1\";USR=\"an\"\"na\"");
  // No credentials are passed this time: the two answers must be enough to open the cube again.
  Opened second(first.newName.text(), first.newConnectionText.text());
  REQUIRE(second.status == S_OK);
  CHECK(text([&](BSTR* out) { return second.connection->GetName(out); }) == star.definition);

  ComPtr<IOlapCubes> cubes;
  int16_t count = 0;
  ComPtr<IUnknown> item;
  REQUIRE(second.connection->GetCubes(cubes.out()) == S_OK);
  CHECK(cubes->GetCount(&count) == S_OK);
  CHECK(count == 1);
  REQUIRE(cubes->GetItem(0, item.out()) == S_OK);
  CHECK(text([&](BSTR* out) { return item.as<IOlapCube>()->GetName(out); }) == "Sales");
  ComPtr<IOlapDimension> none;
  // A missing dimension has its own code, so that a caller can tell it from other failures.
  CHECK(item.as<IOlapCube>()->GetDimension(u"Customer", none.out()) == kOlapNoSuchDimension);

  CHECK(failed(Opened("/none/shop.cube", "").status));
  CHECK(takeErrorInfo().description == "There is no definition of cubes \"/none/shop.cube\".");
}

TEST_CASE("One type of database is offered, with its library and its picture") {
  ComPtr<IOlapDatabaseTypes> types;
  REQUIRE(manager<IOlapDatabaseManager>()->GetDatabaseTypes(types.out()) == S_OK);
  int16_t count = 0;
  uint32_t picture = 0;
  CHECK(types->GetCount(&count) == S_OK);
  CHECK(count == 1);
  CHECK(text([&](BSTR* out) { return types->GetTypeName(0, out); }) == kOlapManagerLibrary);
  CHECK(text([&](BSTR* out) { return types->GetDisplayText(0, out); }) == "Star schema");
  REQUIRE(types->GetPicture(0, &picture) == S_OK);
  // The picture is handed over as a number, which as text is the name of a bitmap that can be
  // loaded.
  CHECK(LoadBitmap(std::to_string(picture)));
  CHECK(types->ReleasePicture(0, picture) == S_OK);
}

TEST_CASE("The user is asked for a definition when none is named") {
  const Star star;
  // Queued before the opening, because the file dialog is shown inside the constructor of Opened.
  DialogScript(kFileDialog).setText(CFileDialog::kName, star.definition).press(IDOK).queue();
  const Opened chosen("OLAP Cube", "");
  CHECK(chosen.status == S_OK);
  CHECK(chosen.newName.text() == star.definition);
  DialogScript(kFileDialog).press(IDCANCEL).queue();
  // Cancelling gives a status of its own, apart from an ordinary failure.
  CHECK(Opened("", "").status == kOlapCancelled);
  CHECK(DialogScript::failures() == "");
}
