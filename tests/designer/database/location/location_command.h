// Opens the location dialog as the commands of a report do.
#pragma once
#include "database/access/database_dialogs.h"
#include "database/definition/handle_services.h"
#include "platform/window/script.h"
#include "support/test_pch.h"

namespace vr {

struct LocationCommand {
  using Operation = DatabaseLocationRequest::Operation;

  LocationCommand() {
    REQUIRE(window.Create(nullptr, {0, 0, 200, 200}, 0));
    request.owner = &window;
  }
  // `within` are the dialogs that this one opens, in turn.
  ErrorCode run(DBOpenedDatabase& database, Operation operation, const DialogScript& script,
                std::vector<DialogScript> within = {}) {
    DialogScript(script).queue();
    for (DialogScript& inner : within) inner.queue();
    request.operation = operation;
    const ErrorCode result = DBDefRunLocationDialog(database, request);
    CHECK(DialogScript::failures() == "");
    return result;
  }

  CWnd window;
  DatabaseLocationRequest request;
};

}  // namespace vr
