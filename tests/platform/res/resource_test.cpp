/*
 * Feeds scripts to Resources and checks what can be asked of it afterwards: texts, menus,
 * accelerators, pictures and dialogs. Faults come out in two ways, and the cases follow that
 * split: add() throws for what is wrong in a line as it is read, while check() lists what needs
 * the whole content. Later cases load folders, where a language falls back to the general
 * resources, and switch the current resources while threads read them. The last one runs the check
 * over the real resource folder.
 */
#include "platform/res/resource.h"

#include <atomic>
#include <filesystem>
#include <thread>

#include "platform/base/error.h"
#include "platform/window/message.h"
#include "support/folder.h"

using namespace vr;
using Faults = std::vector<std::string>;

TEST_CASE("texts are read as they are meant") {
  Resources r;
  // The script opens with the UTF-8 byte order mark and ends its lines with \r\n; neither may
  // reach a text. Quoted pieces on consecutive lines are joined into one, and the "!" behind 14664
  // sets its own flag.
  r.add(
      "\xEF\xBB\xBF# with a mark, a comment and the line ends of another system\r\n"
      "strings\r\n"
      "  14594 memoryFull \"Memory full.\"\r\n"
      "  4428  c \"%s\\nPath \\\"%ld\\\"\\r\\t\\\\\"\r\n"
      "\r\n"
      "  14664 badSchema \"The file has \"\r\n"
      "                  \"an unknown version.\"!   # in two lines\r\n"
      "  65535 plain \"50% größer \"\r\n"
      "  64 \"\"\r\n",
      "a.res");
  // The last id is 65536 + 64 = 65600. Cut to 16 bits it would be 64 and find the empty text, so
  // it must be compared in full width.
  struct {
    uint32_t id;
    std::optional<std::string> text;
  } cases[] = {
      {14594, "Memory full."},
      {4428, "%s\nPath \"%ld\"\r\t\\"},
      {14664, "The file has an unknown version."},
      {65535, "50% größer "},
      {64, ""},  // empty is not missing
      {65, {}},
      {14595, {}},
      {65536 + 64, {}},
  };
  for (auto& c : cases) CHECK(r.text(c.id) == c.text);
  CHECK(r.check() == Faults{});

  // Sorted, the ids are 64, 4428, 14594, 14664 and 65535, whatever their order in the script; the
  // indexes below count on that.
  auto texts = r.texts();  // by id
  REQUIRE(texts.size() == 5);
  CHECK(texts[1].form == TextForm::C);
  CHECK(texts[2].name == "memoryFull");
  CHECK(!texts[2].own);
  CHECK(texts[3].own);
  CHECK(texts[4].form == TextForm::Plain);
}

TEST_CASE("faults in a script name file, line and what is wrong") {
  // Ids are unique for a kind and across files: text 1 clashes with the one in a.res, while dialog
  // 7 between the two menus with that number is no fault.
  struct {
    const char *script, *fault;
  } cases[] = {
      {"strings\n  5 \"a\"\n  6 \"b\"\n  5 \"c\"", "b.res:4: text 5 stands in b.res:2 already"},
      {"strings\n  1 \"again\"", "b.res:2: text 1 stands in a.res:2 already"},
      {"menu 7\n  1 \"x\"\ndialog 7\nmenu 7", "b.res:4: menu 7 stands in b.res:1 already"},
      {"strings\n5 \"a\"", "b.res:2: \"5\" begins nothing; is the line not indented?"},
      {"  strings", "b.res:1: \"strings\" begins nothing; is the line indented too far?"},
      {"strings\n  70000 \"a\"", "b.res:2: an id from 0 to 65535 is missing here"},
      {"strings\n  5 a-b \"a\"", "b.res:2: \"a-b\" cannot stand before a text"},
      {"strings\n  5 name", "b.res:2: a text in quotes is missing here"},
      {"strings\n  5 \"a\" b", "b.res:2: \"b\" does not belong here"},
      {"strings\n  5 \"a\\x\"", "b.res:2: the text has an unknown \"\\\"; there are \\n \\r \\t \\\" \\\\"},
      {"strings\n  5 \"a\\\"", "b.res:2: the text lacks its closing quote"},
      {"pictures\n  5 \"../a.png\"", "b.res:2: a file lies beside its script or below it"},
      {"version 8.5.0.1.2", "b.res:1: a version has at most four numbers"},
      {"dialog", "b.res:1: an id from 0 to 65535 is missing here"},
  };
  for (auto& c : cases) {
    CAPTURE(std::string(c.script));
    Resources r;
    // Read first, so that the second script can collide with something from another file.
    r.add("strings\n  1 \"first\"", "a.res");
    // Stays empty if add() does not throw, which then fails the comparison.
    std::string fault;
    try {
      r.add(c.script, "b.res");
    } catch (const CResourceException& e) {
      fault = e.place;
    }
    CHECK(fault == c.fault);
  }
}

TEST_CASE("a check finds what shows only when everything is read") {
  // add() takes these scripts without throwing. An empty fault stands for a script that is in
  // order, as "%1s of %2s, 100%%" is.
  struct {
    const char *script, *fault;
  } cases[] = {
      {"strings\n  5 \"%1s of %2s, 100%%\"", ""},
      {"strings\n  5 \"100% sure\"",
       "a.res:2: a \"%\" has no number from 1 to 10; a percent sign is \"%%\", or the text \"plain\" or "
       "\"c\""},
      {"strings\n  5 \"%3s and %1s\"", "a.res:2: %3 stands without %2"},
      {"strings\n  5 c \"%-5.2lf%y\"",
       "a.res:2: a \"%\" begins no placeholder of C; a percent sign is \"%%\", or the text \"plain\""},
      {"strings\n  5 same \"a\"\n  6 same \"b\"", "a.res:3: the name same stands in a.res:2 already"},
      {"strings\n  5 \"\xC4\"", "a.res: the file is not UTF-8"},
      {"menu 5\n  \"File\"", "a.res:2: the item has neither a command nor items below it"},
      {"accelerators 5\n  Ctrl+Hash 7", "a.res:2: there is no key \"Ctrl+Hash\""},
      {"icons\n  5 \"missing.png\"", "a.res:2: the file missing.png cannot be read"},
      {"dialog 5\n  button 6 \"IL;NOWHERE;&Label\"", "a.res:1: the picture NOWHERE is missing"},
      {"dialog 5\n  icon \"7\"", "a.res:1: the picture 7 is missing"},
  };
  for (auto& c : cases) {
    CAPTURE(std::string(c.script));
    Resources r;
    r.add(c.script, "a.res");
    CHECK(r.check() == (*c.fault ? Faults{c.fault} : Faults{}));
  }
}

TEST_CASE("menus and accelerators") {
  Resources r;
  // Deeper indentation makes a submenu, so 45305 belongs to "&More" and the menu itself has four
  // items, with the "-" as one of them.
  r.add(
      "menu 16432\n"
      "  45304 \"&Member\\tCtrl+M\"\n"
      "  -\n"
      "  \"&More\"\n"
      "    45305 \"&Children\"\n"
      "  2 \"Cancel Menu\"\n"
      "accelerators 16628\n"
      "  Ctrl+Shift+Tab 57681\n"
      "  Alt+B 45219\n"
      "  F3 45334\n"
      "  Delete 57632\n",
      "a.res");
  auto& items = r.menu(16432)->items;
  REQUIRE(items.size() == 4);
  CHECK(items[0].text == "&Member\tCtrl+M");
  CHECK(items[0].command == 45304);
  // The separator is an item with an empty text.
  CHECK(items[1].text == "");
  CHECK(items[2].items.at(0).command == 45305);
  CHECK(items[3].text == "Cancel Menu");

  // Listed in the order of the script, since the loop compares by index. Letters have their
  // upper-case character as key code.
  struct {
    uint16_t key;
    bool control, shift, alt;
    uint16_t command;
  } keys[] = {{VK_TAB, true, true, false, 57681},
              {'B', false, false, true, 45219},
              {VK_F3, false, false, false, 45334},
              {VK_DELETE, false, false, false, 57632}};
  auto& accelerators = *r.accelerators(16628);
  REQUIRE(accelerators.size() == std::size(keys));
  for (size_t i = 0; i < std::size(keys); ++i) {
    CHECK(accelerators[i].key == keys[i].key);
    CHECK(accelerators[i].control == keys[i].control);
    CHECK(accelerators[i].shift == keys[i].shift);
    CHECK(accelerators[i].alt == keys[i].alt);
    CHECK(accelerators[i].command == keys[i].command);
  }
  // Menus and accelerators are looked up separately; an id of the one kind finds nothing in the
  // other.
  CHECK(r.menu(16628) == nullptr);
  CHECK(r.accelerators(16432) == nullptr);
}

TEST_CASE("a language comes first, and the rest from the general resources") {
  TestFolder folder;
  std::filesystem::create_directories(folder / "de");
  std::filesystem::create_directories(folder / "pictures");
  writeFile(folder / "general.res",
            "version 8.5.0.1\nstrings\n  1 \"Yes\"\n  2 \"No\"\ndialog 3 \"Open\"\nmenu 4\n  5 \"Close\"");
  // Number 16470 is given to a picture and to an icon, with different files, to show that the two
  // kinds do not mix.
  writeFile(folder / "pictures/all.res",
            "pictures\n  16470 \"a.png\"\n  FFNEWFORMULA \"b.png\"\nicons\n  16470 \"b.png\"");
  // The files hold a single letter instead of an image, which suffices to tell which one was
  // loaded.
  writeFile(folder / "pictures/a.png", "A");
  writeFile(folder / "pictures/b.png", "B");
  writeFile(folder / "de/german.res", "version 8.5\nstrings\n  1 \"Ja\"\ndialog 3 \"Öffnen\"");

  // A language without a folder gives no resources, and neither does one that is written as a
  // path.
  CHECK(!loadResources(folder.path, "fr"));
  CHECK(!loadResources(folder.path, "../de"));
  Resources general = loadResources(folder.path).value(), german = loadResources(folder.path, "de").value();
  CHECK(general.version() == 0x08050001);
  CHECK(german.version() == 0x08050000);
  CHECK(general.text(1) == "Yes");
  CHECK(german.text(1) == "Ja");
  // Text 2 and menu 4 are missing in German and come from the general script.
  CHECK(german.text(2) == "No");
  CHECK(german.dialog(3)->caption == "Öffnen");
  CHECK(german.menu(4)->items.at(0).text == "Close");
  CHECK(*german.picture(16470) == "A");
  CHECK(*german.file(FileKind::Icon, "16470") == "B");
  // The name is written in capitals in the script and is found in another case.
  CHECK(*german.file(FileKind::Picture, "ffNewFormula") == "B");
  CHECK(german.picture(5) == nullptr);
}

TEST_CASE("threads read while another switches the language") {
  // Text and caption hold the same word, so a reader can recognize either language in both.
  auto language = [](const std::string& word) {
    Resources r;
    r.add("strings\n  1 \"" + word + "\"\ndialog 2 \"" + word + "\"\n  edit 3", "a.res");
    return r;
  };
  // Has to come before the threads start, because they take the value of text 1 without asking
  // whether there is one.
  useResources(language("one"));
  std::atomic<bool> done = false;
  std::atomic<int> wrong = 0;
  std::vector<std::thread> readers;
  for (int i = 0; i < 3; ++i)
    readers.emplace_back([&] {
      while (!done) {
        std::string text = LoadString(1).value();
        // The reference is kept over the yield, during which the main thread may replace the
        // resources. The old ones must live on until the caption has been read.
        const DialogTemplate& dialog = *resources().dialog(2);
        std::this_thread::yield();
        // Text and caption are judged one by one, as a switch between the two calls may rightly
        // give "one" for the first and "two" for the second.
        wrong += (text != "one" && text != "two") || (dialog.caption != "one" && dialog.caption != "two");
      }
    });
  for (int i = 0; i < 200; ++i) useResources(language(i % 2 ? "one" : "two"));
  // The threads use the local variables by reference, so they are stopped and joined before the
  // case ends.
  done = true;
  for (auto& reader : readers) reader.join();
  CHECK(wrong == 0);
}

TEST_CASE("the resources that we ship are sound") {
  // Makes sure that the check below reads the resources of this source tree and not another copy.
  CHECK(std::filesystem::equivalent(resourceFolder(), sourceFolder() + "/res"));
  for (const std::string& fault : loadResources(resourceFolder()).value().check()) FAIL_CHECK(fault);
}
