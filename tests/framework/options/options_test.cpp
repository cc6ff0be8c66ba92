/*
 * Checks how options travel between the registry, the option groups in memory, other threads and a
 * second process. The Settings fixture gives each case that uses it registry files in a folder of
 * its own, and drops the loaded options before and after. Most cases put raw values in with
 * store(), let a group read them, change something, save, and look at the raw result through
 * stored(). A group is read on first use or by LoadAll(), and changes stay in memory until
 * SaveAll() or SaveOptions(), so the order of storing, reading and saving decides what each case
 * proves.
 */
#include <future>
#include <thread>

#include "framework/app/module_app.h"
#include "framework/options/options_store.h"
#include "framework/options/process_options.h"
#include "platform/system/locale.h"
#include "platform/system/registry.h"
#include "platform/system/thread.h"
#include "support/folder.h"

using namespace vr;

namespace {

using Stored = std::optional<RegistryValue>;

// An application with a registry of its own.
struct Settings {
  // Declared first and so destroyed last, after the destructor's body has turned the registry away
  // from the files in it.
  TestFolder folder;
  QMModuleApp app;
  Settings() {
    // These two names make up the path Software\Maker\Designer, which store() and stored() spell
    // out themselves, so both places must change together.
    app.registryKey = "Maker";
    app.profileName = "Designer";
    useRegistryFiles(folder / "user", folder / "machine");
    FreeOptions();
  }
  // Thread-safe mode, this thread's data and the loaded options all go before the registry is
  // pointed elsewhere, so that a case which failed halfway leaves nothing for the next.
  ~Settings() {
    app.SetThreadSafe(false);
    app.DestroyThreadData();
    FreeOptions();
    useRegistryFiles("", "");
  }
  // Writes past the options code, as another program would. An empty value writes nothing and
  // deletes nothing: what was stored before stays.
  static void store(const std::string& section, const std::string& name, const Stored& value,
                    RegistryRoot root = HKEY_CURRENT_USER) {
    if (value) setRegistryValue(root, "Software\\Maker\\Designer\\" + section, name, *value);
  }
  static Stored stored(const std::string& section, const std::string& name) {
    return registryValue(HKEY_CURRENT_USER, "Software\\Maker\\Designer\\" + section, name);
  }
};

// One reading: what the machine and the user have stored, and what must come out. An empty
// optional means that there is no value, which is not the same as an empty string.
template <class T>
struct Reading {
  Stored machine, user;
  T expected;
};
// The variable begins with held, so an expected value equal to held shows that the reader left it
// alone. Each case needs new Settings, because store() cannot remove what the case before has
// written.
template <class T>
void checkReadings(auto read, T held, std::initializer_list<Reading<T>> cases) {
  for (auto& c : cases) {
    CAPTURE(&c - cases.begin());
    Settings settings;
    settings.store("Section", "Name", c.machine, HKEY_LOCAL_MACHINE);
    settings.store("Section", "Name", c.user);
    T value = held;
    read("Section", "Name", value);
    CHECK(value == c.expected);
  }
}

constexpr int kBoolean = 8, kDate = 9, kString = 11, kBlob = 14;  // value types

}  // namespace

TEST_CASE("Options: the user's value counts before the machine's, and nonsense not at all") {
  // An empty string of the user's is a value too, and hides the machine's.
  checkReadings<std::string>(ReadProfileString, "held",
                             {
                                 {{}, {}, "held"},
                                 {"machine", {}, "machine"},
                                 {"machine", "user", "user"},
                                 {"machine", "", ""},
                             });
  // Numbers are stored unsigned, so 0xFFFFFFFF comes back as -1. Text in place of a number leaves
  // the held 1.
  checkReadings<int32_t>(ReadProfileInt, 1,
                         {
                             {2u, {}, 2},
                             {2u, 0xFFFFFFFFu, -1},
                             {"twelve", {}, 1},
                         });
  // Only the low 16 bits are kept: 70000 - 65536 = 4464.
  checkReadings<int16_t>(ReadProfileShort, 1, {{{}, 70000u, 4464}});
  // The word must be spelt "Yes", capital included. A user's "1" means false and does not fall
  // back to the machine's "Yes".
  checkReadings<bool>(ReadProfileFlag, false,
                      {
                          {"Yes", {}, true},
                          {"Yes", "No", false},
                          {{}, "yes", false},
                          {"Yes", "1", false},
                      });
  // The prefix chooses the base, as in C: 0x for hexadecimal, 0 for octal, so " 017 and more"
  // gives 15. Leading blanks and trailing text do no harm, -1 wraps, and more than 32 bits end at
  // 0xFFFFFFFF. Without a digit at the start the held 7 stays.
  checkReadings<Color>(ReadProfileHexValue, Color{7},
                       {
                           {{}, "0x96fA00", Color{0x96FA00}},
                           {{}, "16777215", Color{0xFFFFFF}},
                           {{}, " 017 and more", Color{15}},
                           {{}, "-1", Color{0xFFFFFFFF}},
                           {{}, "0x123456789", Color{0xFFFFFFFF}},
                           {{}, "red", Color{7}},
                           {{}, "", Color{7}},
                       });
  auto readRectangle = [](auto section, auto name, Rect& rect) {
    ReadProfileNumbers(section, name, rect);
  };
  // Numbers are filled in from the left until one cannot be read, and the rest keep their 9. In
  // "1,99999999999,3,4" the second is too large for 32 bits, so the good 3 and 4 behind it are not
  // reached.
  checkReadings<Rect>(readRectangle, {9, 9, 9, 9},
                      {
                          {{}, "1,-2, 3,+4,", {1, -2, 3, 4}},
                          {{}, "1,2;3,4", {1, 2, 9, 9}},
                          {{}, "1,99999999999,3,4", {1, 9, 9, 9}},
                          {{}, "", {9, 9, 9, 9}},
                      });
}

TEST_CASE_FIXTURE(Settings, "Options: how values are stored, and that they come back") {
  OptionsStore out;
  out.GetNewReportGroup().DefaultDataType = -2;
  // An entry exists in the group only once it is asked for. That is why the date's alignment is
  // stored below and the time's is not.
  out.GetNewObjectGroup().GetFormatEntry(kDate)->HorizontalAlignment = 7;
  out.GetNewObjectGroup().GetBorderEntry(kString)->TopLineStyle = 3;
  *out.GetNewObjectGroup().GetFontSlot(3) = {.Face = "Ünï", .TwipSize = 190, .Italic = true, .Pitch = 0x31};
  // The window and the panes go into one string, four whole numbers followed by three fractions.
  out.GetFormulaEditorGroup().window = {1, -2, 30, 40};
  out.GetFormulaEditorGroup().panes = {0.5, 0.25, 0};
  out.GetFormulaEditorGroup().Replace[14] = "last";
  out.GetSQLEditorGroup().window = {5, 6, 7, 8};
  out.GetSQLEditorGroup().Find[0] = "WHERE";
  out.GetInsertFieldsGroup().ShowFieldInfo = true;
  out.GetSavedDataGroup().MultiplyFontSize = 80;
  out.GetExportGroup().MailDestDLL = "mail.dll";
  out.GetDatabaseGroup().LinkMethod = 0;
  // Held a thousand times as large as it is stored: 7000 goes out as 7.
  out.GetDatabaseGroup().BrowseTimeout = 7000;
  out.SaveAll();

  // Values nobody set above are expected as well, since a save writes the defaults of a group that
  // the registry lacks. An empty optional means that nothing may be written. Font family 3 is the
  // upper half of the pitch 0x31.
  const struct {
    const char *section, *name;
    Stored value;
  } cases[] = {
      {"NewReportOptions", "DefaultDataType", 0xFFFFFFFEu},
      {"ReportView", "SuppressedFieldBackColour", "0xffffff"},
      {"ReportView", "SaveThumbnail", "No"},
      {"NewObject", "DateHorizontalAlignment", "VCentre"},
      {"NewObject", "TimeHorizontalAlignment", {}},  // nobody asked for it
      {"NewObject", "TextTopLineStyle", "Dashed"},
      {"NewObject", "TextBackgroundColour", "0xffffffff"},
      {"NewObject", "FieldHeadingFontTwipSize", 190u},
      {"NewObject", "FieldHeadingFontPointSize", {}},
      {"NewObject", "FieldHeadingFontPitch", 0x31u},
      {"NewObject", "FieldHeadingFontFamily", 3u},
      {"Dialogs", "FormulaEditDialogInit", "1,-2,30,40,5.000000e-01,2.500000e-01,0.000000e+00"},
      {"Dialogs", "Comment background", 0xFFFFFFu},
      {"Dialogs", "Font", "Courier"},
      {"Dialogs", "Replace14", "last"},
      {"SQL Editor", "Size", "5,6,7,8"},
      {"SQL Editor", "Find0", "WHERE"},
      {"SQL Editor", "Tab size", {}},
      {"Sheets", "ShowFieldInfo", "Yes"},
      {"DatabaseOptions", "DatabaseSelector", "*.mdb;*.db;*.dbf;*.ddf"},
      {"DatabaseOptions", "ChosenLinkMethod", "LinkByName"},
      {"DatabaseServer", "BrowseTimeout", 7u},
      {"FetchOptions", "NTablesMax", 8000u},
  };
  for (auto& c : cases) {
    CAPTURE(std::string(c.name));
    CHECK(stored(c.section, c.name) == c.value);
  }

  // A second store that has seen none of the changes, so whatever it holds came through the
  // registry.
  OptionsStore in;
  // The entries have to be asked for before the groups are compared, or this side would lack those
  // that the other side has.
  in.GetNewObjectGroup().GetFormatEntry(kDate);
  in.GetNewObjectGroup().GetBorderEntry(kString);
  in.GetNewObjectGroup().GetFontSlot(3);
  CHECK(in.GetNewReportGroup() == out.GetNewReportGroup());
  CHECK(in.GetNewObjectGroup() == out.GetNewObjectGroup());
  CHECK(in.GetFormulaEditorGroup() == out.GetFormulaEditorGroup());
  CHECK(in.GetSQLEditorGroup() == out.GetSQLEditorGroup());
  CHECK(in.GetInsertFieldsGroup() == out.GetInsertFieldsGroup());
  CHECK(in.GetSavedDataGroup() == out.GetSavedDataGroup());
  CHECK(in.GetExportGroup() == out.GetExportGroup());
  CHECK(in.GetDatabaseGroup() == out.GetDatabaseGroup());
}

TEST_CASE_FIXTURE(Settings, "Options: values that cannot be are put right when they are read") {
  // With the two bytes of "é" the pattern is 129 bytes long. The letter goes as a whole, so no
  // half of it is left at the end.
  const std::string pattern(127, 'x');
  const struct {
    const char *section, *name;
    Stored stored, savedAgain;
  } cases[] = {
      {"ReportView", "GridSize", 10u, 120u},
      {"ReportView", "GridSize", 15u, 15u},
      {"NewObject", "BooleanHorizontalAlignment", "left", "Default"},
      {"DatabaseOptions", "DisplayDBFieldBy", "description", "Name"},
      {"DatabaseServer", "BrowseTimeout", 3000000u, 2147483u},
      {"FetchOptions", "TableNameLike", pattern + "é", pattern},
      {"DatabaseOptions", "GroupingOnServer", "Yes", "Yes"},
      {"DatabaseOptions", "IndexSpeed", "No", "No"},
      {"DatabaseOptions", "GroupingOnServer", "Yes", "No"},  // not without the one above
  };
  // Values stay from one round to the next, so the order of the table counts: "GroupingOnServer"
  // is first saved as "Yes", and falls to "No" once the round between has stored "No" for
  // "IndexSpeed". The timeout stops at 2147483 because a thousand times that still fits into 32
  // bits.
  for (auto& c : cases) {
    CAPTURE(std::string(c.name));
    store(c.section, c.name, c.stored);
    OptionsStore options;
    options.LoadAll();
    // LoadAll() does not read single entries. Without this call the wrong "left" would never be
    // read, and would stay as it is.
    options.GetNewObjectGroup().GetFormatEntry(kBoolean);
    options.SaveAll();
    CHECK(stored(c.section, c.name) == c.savedAgain);
  }
}

TEST_CASE_FIXTURE(Settings, "Options: and when they are written") {
  OptionsStore options;
  auto& database = options.GetDatabaseGroup();
  // Neither this number nor the link method below has a word to be stored as, so both are saved as
  // the first choice.
  database.DisplayDBFieldBy = 5;
  database.LinkMethod = 3;
  // The division by 1000 drops the rest, so this is saved as 2.
  database.BrowseTimeout = 2500;
  // Grouping on the server depends on this flag, so the true in the next line is saved as "No".
  database.IndexSpeed = false;
  database.GroupingOnServer = true;
  options.GetNewObjectGroup().GetBorderEntry(kDate)->LeftLineStyle = 5;
  // A font without a face is not written at all, which the missing weight shows below.
  options.GetNewObjectGroup().GetFontSlot(0)->Face = "";
  options.SaveAll();
  CHECK(stored("DatabaseOptions", "DisplayDBFieldBy") == Stored("Name"));
  CHECK(stored("DatabaseOptions", "ChosenLinkMethod") == Stored("LinkByName"));
  CHECK(stored("DatabaseOptions", "GroupingOnServer") == Stored("No"));
  CHECK(stored("DatabaseServer", "BrowseTimeout") == Stored(2u));
  // A line style without a word is stored as an empty string, unlike the choices above, which
  // return to a default.
  CHECK(stored("NewObject", "DateLeftLineStyle") == Stored(""));
  CHECK(!stored("NewObject", "FieldFontWeight"));
}

TEST_CASE_FIXTURE(Settings, "Options: bitmaps are magnified 1 to 12.5 times") {
  const struct {
    int32_t numerator, denominator;
    bool stays;
  } cases[] = {
      {3, 2, true},  {125, 10, true}, {1, 2, false},   {0, 1, false},
      {1, 0, false}, {13, 1, false},  {-1, -1, false}, {429496730, 1, false},  // ten times that wraps to 4
  };
  // Numerator and denominator stand or fall together: if the pair is refused, both become 1. The
  // upper limit itself is allowed, as 125 / 10 = 12.5, and -1 / -1 is refused although the
  // quotient is 1. The last pair would pass a comparison of ten times the numerator in 32 bits.
  for (auto& c : cases) {
    store("Export", "BitMapMagnifNumerator", uint32_t(c.numerator));
    store("Export", "BitMapMagnifDenominator", uint32_t(c.denominator));
    ExportOptionsGroup options;
    options.Load();
    CHECK(options.BitMapMagnifNumerator == (c.stays ? c.numerator : 1));
    CHECK(options.BitMapMagnifDenominator == (c.stays ? c.denominator : 1));
  }
}

TEST_CASE_FIXTURE(Settings, "Options: the font of new summary fields") {
  // A point is 20 twips, so 12 points give 240. A twip size goes before the point size even when
  // it is refused, and then the usual 200 counts, not 240. The pitch byte holds the family in its
  // upper half: of 0x13 only the 3 is used, which makes 0x32 with pitch 2. Only the low byte of
  // 0x1CC is kept, and a face ends after 31 characters.
  const struct {
    const char* name;  // each comes on top of those before
    Stored value;
    NewObjectFont font;
  } cases[] = {
      {"Italic", "Yes", {"Times New Roman", 200, 700}},  // nothing counts without a face
      {"Face", "Sans", {"Sans", 200, 700, true}},
      {"PointSize", 12u, {"Sans", 240, 700, true}},
      {"TwipSize", 0u, {"Sans", 200, 700, true}},  // No font is so small, nor as large as the next.
      {"TwipSize", 2'000'000'000u, {"Sans", 200, 700, true}},
      {"TwipSize", 230u, {"Sans", 230, 700, true}},
      {"Pitch", 2u, {"Sans", 230, 700, true, false, false, 0x12}},
      {"Family", 0x13u, {"Sans", 230, 700, true, false, false, 0x32}},
      {"CharSet", 0x1CCu, {"Sans", 230, 700, true, false, false, 0x32, 0xCC}},
      {"Face", std::string(40, 'x'), {std::string(31, 'x'), 230, 700, true, false, false, 0x32, 0xCC}},
  };
  for (auto& c : cases) {
    CAPTURE(std::string(c.name));
    store("NewObject", std::string("SummaryFieldFont") + c.name, c.value);
    // A new object each time, since a slot that has been read would not show what was stored
    // later.
    CHECK(*NewObjectOptions().GetFontSlot(2) == c.font);
  }
}

TEST_CASE_FIXTURE(Settings, "Options: Japanese users begin with a font of their script") {
  // Setting the variable alone is not enough: the regional settings are read again only when
  // asked.
  auto useRegion = [](const std::string& name) {
    setenv("LC_ALL", name.c_str(), 1);
    reloadRegionalSettings();
  };
  // Kept as a copy, because the text that getenv() points to may change with the next setenv().
  std::string usual = getenv("LC_ALL");
  useRegion("ja_JP.UTF-8");
  NewObjectFont font = *NewObjectOptions().GetFontSlot(0);
  // The environment belongs to the whole process, so the old region returns before the checks, and
  // the font was copied for that reason.
  useRegion(usual);
  CHECK(font.Face.ends_with("ゴシック"));
  CHECK(font.TwipSize == 210);
  CHECK(font.CharSet == 128);
}

TEST_CASE_FIXTURE(Settings, "Options: value types of one kind share their entries") {
  NewObjectOptions options;
  // Pointers are compared here: a change made through type 0 is a change for type 6 too.
  CHECK(options.GetFormatEntry(0) == options.GetFormatEntry(6));
  CHECK(options.GetFormatEntry(6) != options.GetFormatEntry(7));
  CHECK(options.GetBorderEntry(kString) == options.GetBorderEntry(13));
  // Blobs have no entry, nor have numbers outside the known types, so callers must be ready for a
  // null pointer.
  for (int type : {-1, kBlob, 16}) CHECK((!options.GetFormatEntry(type) && !options.GetBorderEntry(type)));
  for (int slot : {-1, 5}) CHECK(!options.GetFontSlot(slot));
}

TEST_CASE_FIXTURE(Settings,
                  "Options: nothing is written before they are saved, and freed ones are read again") {
  OptionsStore::GetInstance().LoadAll();
  GetSavedDataOptions().MultiplyFontSize = 70;
  CHECK(!stored("SavedData", "MultiplyFontSize"));
  SaveOptions();
  CHECK(stored("Dialogs", "Maximized"));
  CHECK(!stored("SQL Editor", "Maximized"));
  // Changed after the save, so FreeOptions() loses it, and the 70 from the registry returns.
  GetSavedDataOptions().MultiplyFontSize = 60;
  GetRecentStringList().Add("sought");
  FreeOptions();
  CHECK(GetSavedDataOptions().MultiplyFontSize == 70);
  CHECK(GetRecentStringList().strings.IsEmpty());

  // "user" is a file by now, so nothing can be created below it and writing fails. Neither way of
  // saving may throw because of that.
  useRegistryFiles(folder / "user/below a file", folder / "machine");
  CHECK_NOTHROW(SaveOptions());
  CHECK_NOTHROW(SaveProfileInt("Section", "Name", 1));
}

TEST_CASE_FIXTURE(Settings, "Options: remembered folders") {
  store("DatabaseOptions", "DataDirectory", "/data");
  store("NewReportOptions", "ReportDirectory", "/reports");
  // The last column is what counts while no folder is remembered. For exports that is the folder
  // of the reports.
  const struct {
    std::string (*get)();
    void (*set)(std::string_view);
    const char* usual;
  } cases[] = {
      {GetDataDirectory, SetDataDirectory, "/data"},
      {GetReportDirectory, SetReportDirectory, "/reports"},
      {GetExportDirectory, SetExportDirectory, "/reports"},
  };
  for (auto& c : cases) {
    c.set("");
    CHECK(c.get() == c.usual);
    // The name of the file is dropped and the slash stays, so "/x/" is remembered, even after
    // FreeOptions().
    c.set("/x/y.dbf");
    FreeOptions();
    CHECK(c.get() == "/x/");
    // The fixture's own FreeOptions() would not clear this folder, so it is taken back here.
    c.set("");
  }
}

TEST_CASE_FIXTURE(Settings, "Options: a copy has every value, and gives back only what it changed") {
  OptionsStore shared;
  shared.GetDatabaseGroup().NTablesMax = 5;
  shared.GetDatabaseGroup().cartesianProduct = true;
  shared.dataDirectory = "/data/";
  OptionsStore first(shared), second(shared);
  CHECK(first.GetDatabaseGroup() == shared.GetDatabaseGroup());
  CHECK(first.dataDirectory == "/data/");

  first.GetDatabaseGroup().UserID = "first";
  second.GetDatabaseGroup().UserID = "second";
  second.GetDatabaseGroup().NTablesMax = 6;
  CHECK(shared.GetDatabaseGroup().UserID == "");
  // Saving one copy brings in what the other has changed as well, hence the 6 from second. Where
  // both changed the same value, the copy that is saved wins.
  first.SaveAll();
  CHECK(stored("DatabaseServer", "UserID") == Stored("first"));
  CHECK(stored("FetchOptions", "NTablesMax") == Stored(6u));
  second.SaveAll();  // its change is in already, and does not come again
  CHECK(stored("DatabaseServer", "UserID") == Stored("first"));
}

TEST_CASE_FIXTURE(Settings, "Options: what another program has saved stays, where this one changes nothing") {
  OptionsStore options;
  options.LoadAll();
  // This reads the date's entry before the other program writes. The merge goes by single values,
  // not by entries: the rotation becomes ours, while "DateVisible" in the same entry stays theirs.
  options.GetNewObjectGroup().GetFormatEntry(kDate)->Rotation = 900;
  options.GetDatabaseGroup().ServerName = "ours";
  const struct {
    const char *section, *name;
    Stored theirs, left;
  } cases[] = {
      {"SavedData", "MultiplyFontSize", 70u, 70u},        {"NewObject", "DateVisible", "No", "No"},
      {"NewObject", "DateRotation", 1800u, 900u},         {"NewObject", "InsertHeadings", "No", "No"},
      {"DatabaseServer", "ServerName", "theirs", "ours"},
  };
  // Written after the load, so the store still holds the old values when it saves.
  for (auto& c : cases) store(c.section, c.name, c.theirs);
  options.SaveAll();
  for (auto& c : cases) {
    CAPTURE(std::string(c.name));
    CHECK(stored(c.section, c.name) == c.left);
  }
  store("DatabaseServer", "ServerName", "theirs");
  options.SaveAll();  // ours is in already, and does not come again
  CHECK(stored("DatabaseServer", "ServerName") == Stored("theirs"));
}

TEST_CASE_FIXTURE(Settings,
                  "Options: what others save one after another stays, though this one has used it") {
  OptionsStore options;
  options.LoadAll();
  store("NewObject", "DateVisible", "No");
  store("NewObject", "TextFontFace", "Arial");
  // The entry is read only now, after LoadAll(), and so shows the "No" stored in between. Having
  // read it is no change, and the save below must not put it back.
  CHECK_FALSE(options.GetNewObjectGroup().GetFormatEntry(kDate)->Visible);
  CHECK(options.GetNewObjectGroup().GetFontSlot(1)->Face == "Arial");
  store("NewObject", "DateVisible", "Yes");
  store("NewObject", "TextFontFace", "Verdana");
  options.SaveAll();
  CHECK(stored("NewObject", "DateVisible") == Stored("Yes"));
  CHECK(stored("NewObject", "TextFontFace") == Stored("Verdana"));
}

// ---- Thread-safe mode, from one process to the next

namespace {

// Each entry can make one change and tell whether it is there. The values must differ from the
// defaults, or the check would hold without any saving. The macro takes a variable number of
// arguments because the commas in Rect{1, 2, 3, 4} would otherwise split the value.
const struct {
  void (*change)();
  bool (*isChanged)();
} kChanges[] = {
#define CHANGE(field, ...)            \
  {                                   \
    [] { field = __VA_ARGS__; }, [] { \
      return field == __VA_ARGS__;    \
    }                                 \
  }
    CHANGE(GetNewReportOptions().GridSize, 60),
    CHANGE(GetNewReportOptions().ShowObjectsNames, true),
    CHANGE(GetNewObjectOptions().GetFormatEntry(kDate)->Expand, true),
    CHANGE(GetNewObjectOptions().GetFormatEntry(kDate)->Rotation, 900),
    CHANGE(GetNewObjectOptions().GetBorderEntry(kDate)->DropShadow, true),
    CHANGE(GetNewObjectOptions().GetFontSlot(1)->Weight, 700),
    CHANGE(GetFormulaEditorOptions().window, Rect{1, 2, 3, 4}),
    CHANGE(GetFormulaEditorOptions().Find[3], "sought"),
    CHANGE(GetSQLEditorOptions().window, Rect{5, 6, 7, 8}),
    CHANGE(GetSQLEditorOptions().MatchCase, true),
    CHANGE(GetSavedDataOptions().MultiplyFontSize, 70),
    CHANGE(GetExportOptions().MailDestType, 3),
    CHANGE(GetDatabaseOptions().SortFieldNames, true),
    CHANGE(GetDatabaseOptions().ServerName, "central"),
#undef CHANGE
};
constexpr char kRegistryVariable[] = "OPTIONS_TEST_REGISTRY";

}  // namespace

TEST_CASE_FIXTURE(Settings, "Options: the next process" * doctest::skip()) {  // the case below starts it
  // The fixture has chosen an empty registry, so the first process's file must be put in its place
  // before any option is read.
  useRegistryFiles(getenv(kRegistryVariable), folder / "machine");
  for (auto& c : kChanges) CHECK_MESSAGE(c.isChanged(), (&c - kChanges));
  CHECK(GetDatabaseOptions().NTablesMax == 123);
}

TEST_CASE_FIXTURE(Settings,
                  "Options: what threads change in thread-safe mode is all there in the next process") {
  store("FetchOptions", "NTablesMax", 123u);  // nobody changes it
  app.SetThreadSafe(true);
  // The semaphore and the event are declared before the threads, so they outlive them: the vectors
  // are destroyed first, and that waits for each thread to end.
  CSemaphore changed(0, std::size(kChanges));
  CEvent saved(true);
  std::vector<std::jthread> ending, staying;
  for (auto& c : kChanges) {
    // Odd entries wait until the save is over and even ones end before it, so changes of living
    // and of finished threads are both covered.
    bool stays = (&c - kChanges) % 2;
    (stays ? staying : ending).emplace_back([&, stays] {
      c.change();
      changed.Unlock();
      if (stays) saved.Lock();
    });
  }
  // One Lock() for each thread, so all the changes are made before anything goes on.
  for (size_t i = 0; i < std::size(kChanges); ++i) changed.Lock();
  // Waits for these threads to end, so their changes must have been kept somewhere else by the
  // time of the save.
  ending.clear();
  CHECK(!GetNewReportOptions().ShowObjectsNames);  // that thread still has it to itself
  SaveOptions();
  FreeOptions();
  // Only now may the others end. Sooner, their changes might be handed over by ending and not be
  // collected by the save.
  saved.SetEvent();

  setenv(kRegistryVariable, (folder / "user").c_str(), 1);
  // The filter must be the exact name of the skipped case above. If it matched nothing, no case
  // would pass, and the check below would notice.
  std::string said = outputOf({"/proc/self/exe", "--no-skip", "-tc=Options: the next process"});
  CHECK_MESSAGE(said.find(" 1 passed") != said.npos, said);
}

TEST_CASE_FIXTURE(Settings, "Options: a client's choice about error messages reaches all threads") {
  app.SetThreadSafe(true);
  const auto showsErrors = [] {
    return GetDatabaseOptions().morePrintEngineErrorMessages;
  };
  // Asks for a thread of its own with launch::async, as a thread that has read no options yet may
  // get them in another way than this one.
  const auto newThreadShowsErrors = [&] {
    return std::async(std::launch::async, showsErrors).get();
  };
  CHECK(showsErrors());
  std::jthread([] { ShowDatabaseErrors(false); }).join();
  CHECK_FALSE(showsErrors());
  CHECK_FALSE(newThreadShowsErrors());
  // The choice lasts as long as the loaded options. Freeing them brings back the default for this
  // thread and for new ones.
  FreeOptions();
  CHECK(showsErrors());
  CHECK(newThreadShowsErrors());
}
