// What the tests of the driver kinds share.
#pragma once
#include <thread>

#include "database/drivers/description_api.h"
#include "framework/app/message.h"
#include "framework/app/module_app.h"
#include "framework/options/options_store.h"
#include "platform/window/message_box.h"
#include "platform/window/script.h"
#include "support/puppet_driver.h"

// Restores the database options, and checks that exactly the announced message boxes were shown.
struct DriverTest {
  const vr::DatabaseOptionsGroup optionsBefore = vr::GetDatabaseOptions();

  DriverTest() {
    // From the first announcement on, a box that nobody announced is a failure.
    vr::DialogScript::answer("ready", vr::IDOK);
    vr::applicationMessageBox("ready", vr::MB_OK);
  }
  ~DriverTest() {
    CHECK(vr::DialogScript::failures() == "");
    vr::GetDatabaseOptions() = optionsBefore;
    vr::QMClearError();
  }
  static void expectBox(std::string partOfText) { vr::DialogScript::answer(std::move(partOfText), vr::IDOK); }
};

struct ThreadSafeDriverTest : DriverTest {
  vr::QMModuleApp app;
  ThreadSafeDriverTest() {
    REQUIRE(vr::EnableDLLServerThread() == 0);
    app.SetThreadSafe(true);
  }
  ~ThreadSafeDriverTest() {
    vr::DisableDLLServerThread();
    app.SetThreadSafe(false);
  }
};

// Opens the puppet as a driver of that class, and forgets the calls that this took.
template <class Driver>
std::unique_ptr<Driver> openPuppet(PuppetDriver& puppet, std::string_view name) {
  std::unique_ptr<Driver> driver;
  REQUIRE(vr::DBOpenDriver(name, driver) == 0);
  puppet.calls();
  return driver;
}

// The text that a client is told of the current error.
inline std::string describedDriverError() {
  std::string message;
  static_cast<void>(vr::QMGetCurrentError().GetDescribedMessage(message));
  return message;
}

inline vr::TableDescription sampleOrdersTable() {
  using vr::FieldType;
  return {
      .name = "Orders",
      .fields = {
          {.name = "ID", .type = FieldType::Int32s, .length = 4, .keyLength = 4, .secondName = "Number"},
          {.name = "Größe", .length = 31, .description = "As ordered", .driverWord1 = 10, .keyLength = 31}}};
}

// The same as a driver sees it whose field records have no second name.
inline vr::TableDescription sampleOrdersInLayout2() {
  vr::TableDescription table = sampleOrdersTable();
  table.fields[0].secondName.clear();
  return table;
}

inline vr::TableIndexes sampleOrdersIndexes() {
  return {.indexes = {{.unique = true,
                       .keyFields = {1, 0},
                       .defaultTag = false,
                       .tagName = "BY_SIZE",
                       .ascending = false},
                      {.expression = "UPPER(NAME)", .expressionLength = 20}}};
}
