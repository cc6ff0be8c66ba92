// Asks the user who gets a mail, and what it says.
#pragma once
#include <optional>
#include <string>

namespace vr {

class CWnd;

struct MailTexts {
  std::string to, cc, bcc, subject, message;
};
std::optional<MailTexts> askForMail(CWnd* parent, MailTexts);  // Nothing: the user cancelled.

}  // namespace vr
