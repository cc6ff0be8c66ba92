/*
 * Checks the settings, region, folders, pictures, child processes and waiting that the framework
 * offers to an application. Much of this works on state of the whole process or thread, such as
 * the registry files, the current resources and the message queue, so a test first puts its own in
 * place and then restores or empties it. Settings also depend on the names held by the application
 * object, which must be set before a key can be formed.
 */
#include "framework/app/system.h"

#include <unistd.h>

#include "framework/app/module_app.h"
#include "framework/options/recent_strings.h"
#include "platform/draw/bitmap.h"
#include "platform/system/file.h"
#include "platform/system/registry.h"
#include "platform/system/thread.h"
#include "platform/window/application.h"
#include "support/folder.h"
#include "support/region.h"

using namespace vr;

TEST_CASE("Settings lie below the application's names") {
  TestFolder folder;
  useRegistryFiles(folder / "user.txt", folder / "machine.txt");
  QMModuleApp app;
  app.registryKey = "K";
  // With no profile name yet there is no key: the write is dropped and the read below gives its
  // default.
  QMWriteAppProfileString("Export", "Folder", "lost");
  CHECK(QMMakeMachineSettingsKey("Export") == "");
  CHECK(QMGetAppProfileString("Export", "Folder", "usual") == "usual");

  app.profileName = "P";
  CHECK(QMMakeMachineSettingsKey("Export") == "SOFTWARE\\K\\P\\Export");
  setRegistryValue(HKEY_LOCAL_MACHINE, "SOFTWARE\\K\\P\\Export", "Folder", "/all");
  QMWriteAppProfileString("Export", "Folder", "/mine");
  QMWriteAppProfileInt("Export", "Copies", -2);
  CHECK(registryText(HKEY_CURRENT_USER, "Software\\K\\P\\Export", "Folder") == "/mine");
  CHECK(QMGetAppProfileString("Export", "Folder") == "/mine");
  // The machine's value is still there under the same names, but the user's hides it from the
  // ordinary read.
  CHECK(QMReadMachineString("Export", "Folder") == "/all");
  CHECK(QMGetAppProfileInt("Export", "Copies", 1) == -2);
  // Copies was written for the user only, so the machine's read falls back to 1.
  CHECK(QMReadMachineInt("Export", "Copies", 1) == 1);
  CHECK(QMGetAppProfileInt("Export", "Folder", 1) == 1);  // no number
  // Empty paths end the use of files in the folder, which is deleted when the test ends.
  useRegistryFiles({}, {});
}

TEST_CASE("The region answers by item and by old profile name") {
  UserRegion german("de_DE");
  CHECK(QMGetProfileString("intl", "sDecimal", ".") == ",");
  CHECK(QMGetProfileInt("Intl", "iDate", 9) == 1);
  // The item is known, but only the section intl leads to the region, in either case of its
  // letters; elsewhere the default 9 comes back.
  CHECK(QMGetProfileInt("Windows", "iDate", 9) == 9);
  CHECK_FALSE(QMGetLocaleInfo(0x7777));
  // 0 stands for the user's locale, here German. A bare language such as 22 gets a usual country,
  // Brazil, while 0x816 is the same language 0x16 with a sublanguage that names Portugal.
  struct {
    uint32_t locale;
    const char* letters;
  } cases[] = {{0, "DEU"}, {9, "ENU"}, {10, "ESP"}, {17, "JPN"}, {22, "PTB"}, {0x816, "PTG"}};
  for (auto& c : cases) CHECK(QMGetLocaleLanguageAbbrev(c.locale) == c.letters);
}

TEST_CASE("Folders of the library and the user") {
  CHECK(fileExists(QMGetModuleDirectory() + "libvrdsgnrt.so"));
  CHECK(QMGetSpecialFolderPath(5) == QMGetPersonalFolder());
  CHECK(QMGetSpecialFolderPath(99) == "");
  CHECK_FALSE(QMSpecialFolderAccessible(99, F_OK));
}

TEST_CASE("A picture's greys become the colours of buttons") {
  TestFolder folder;
  Bitmap drawn(2, 1);
  drawn.row(0)[0] = 0xFF808080;
  drawn.row(0)[1] = 0xFF123456;
  writeFile(folder / "button.bmp", writeBitmapFile(drawn, 4));
  Resources pictures, before;
  // The current resources are kept by falling back to them, since useResources below replaces
  // them.
  before.fallBackTo(resources());
  pictures.add("pictures\n  BUTTON \"button.bmp\"\n", folder / "pictures.res");
  useResources(std::move(pictures));
  auto shown = QMLoadSysColorBitmap("BUTTON");
  CHECK_FALSE(QMLoadSysColorBitmap("OTHER"));
  // Restored before REQUIRE, which leaves the test when it fails and would keep the test's
  // pictures in use.
  useResources(std::move(before));
  REQUIRE(shown);
  uint32_t pixel = shown->row(0)[0];
  // The pixel has red in its third byte, while a system colour has it in the lowest, so the parts
  // are taken out and packed anew before comparing.
  CHECK(rgb(uint8_t(pixel >> 16), uint8_t(pixel >> 8), uint8_t(pixel)) == GetSysColor(COLOR_BTNSHADOW));
  CHECK(shown->row(0)[1] == 0xFF123456);
}

TEST_CASE("A program gets its arguments as they are, and is waited for") {
  TestFolder folder;
  // A shell would split this name at the space and the semicolon and expand the rest; the file
  // exists under it only if the argument arrives untouched.
  std::string name = folder / "a b; $(c)";
  CHECK(QMLaunchProcessAndWait({"touch", name}));
  CHECK(fileExists(name));
  CHECK_FALSE(QMLaunchProcessAndWait({folder / "missing"}));

  PostQuitMessage(3);
  uint32_t start = GetTickCount();
  CHECK(QMLaunchProcessAndWait({"sleep", "3"}));
  // The waiting quit message ends the wait before the three seconds of sleep are over, and it is
  // still there for GetMessage below, with its code 3.
  CHECK(GetTickCount() - start < 2500);
  Msg m;
  CHECK_FALSE(GetMessage(m));
  CHECK(m.wParam == 3);
}

TEST_CASE("A thread's messages are served while it waits") {
  struct App : QMModuleApp {
    CEvent heard;
    bool PreTranslateMessage(const Msg&) override {
      // Nothing else sets the event, so the wait below returns only if it serves the posted
      // message.
      heard.SetEvent();
      return true;
    }
  } app;
  REQUIRE(PostThreadMessage(currentThreadId(), WM_USER));
  QMWaitWithMessages(app.heard);
}

TEST_CASE("The oldest of the recent searches makes room") {
  RecentStringList recent;
  for (int i = 1; i <= 17; ++i) recent.Add(std::to_string(i));
  REQUIRE(recent.strings.GetSize() == 16);
  // The seventeenth entry pushes out "1"; index 0 is the oldest that remains.
  CHECK(recent.strings[0] == "2");
  CHECK(recent.strings[15] == "17");
}
