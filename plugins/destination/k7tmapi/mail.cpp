#include "plugins/destination/k7tmapi/mail.h"

#include <algorithm>
#include <fstream>

#include "platform/system/private_folder.h"
#include "plugins/destination/common/destination_library.h"
#include "plugins/destination/common/message/message.h"

namespace vr {
namespace {

// ---- Addresses

std::vector<std::string> splitAddresses(std::string_view list) {
  std::vector<std::string> parts(1);
  bool isQuoted = false;
  for (size_t i = 0; i < list.size(); ++i) {
    const char c = list[i];
    if (c == '"') isQuoted = !isQuoted;
    if (!isQuoted && (c == ',' || c == ';')) {
      parts.emplace_back();
      continue;
    }
    parts.back() += c;
    if (isQuoted && c == '\\' && i + 1 < list.size()) parts.back() += list[++i];
  }
  return parts;
}

std::string_view trimmed(std::string_view text) {
  constexpr const char* kBlanks = " \t\r\n";
  const size_t first = text.find_first_not_of(kBlanks);
  return first == text.npos ? "" : text.substr(first, text.find_last_not_of(kBlanks) + 1 - first);
}

// A line break within an address would begin another header, and a group would bring further recipients.
Owned<InternetAddress> parseAddress(const std::string& text) {
  const Owned<InternetAddressList> parsed(
      std::ranges::any_of(text, isControl) ? nullptr : internet_address_list_parse(nullptr, text.c_str()));
  InternetAddress* address = parsed && internet_address_list_length(parsed.get()) == 1
                                 ? internet_address_list_get_address(parsed.get(), 0)
                                 : nullptr;
  const char* place = address && INTERNET_ADDRESS_IS_MAILBOX(address)
                          ? internet_address_mailbox_get_addr(INTERNET_ADDRESS_MAILBOX(address))
                          : nullptr;
  if (isEmptyText(place) || std::string_view(place).find(' ') != std::string_view::npos)
    throw ExportFailure(textId::exportWrongAddress, {text});
  return Owned<InternetAddress>(INTERNET_ADDRESS(g_object_ref(address)));
}

std::vector<Owned<InternetAddress>> parseAddresses(const char* list) {
  startGMime();
  std::vector<Owned<InternetAddress>> addresses;
  for (const std::string& part : splitAddresses(list ? list : ""))
    if (const std::string_view text = trimmed(part); !text.empty())
      addresses.push_back(parseAddress(std::string(text)));
  return addresses;
}

// ---- The mail program

// `sendmail` lies outside the usual user's path on many machines. With -t it takes the recipients from the
// header, and removes the hidden ones there; with -oi a line that is only a point does not end the message.
// The shell tells the status also in a process that ignores SIGCHLD, where nobody else does. It tells nothing
// where there is no such program.
constexpr char kSend[] =
    "PATH=\"${PATH:+$PATH:}/usr/sbin\"; command -v sendmail >/dev/null || exit\n"
    "sendmail -t -oi <\"$0\" >\"$1\" 2>&1; echo $?";

std::string beginningOf(const std::string& path) {
  std::string text(1000, '\0');
  text.resize(size_t(std::ifstream(path).read(text.data(), std::ssize(text)).gcount()));
  const std::unique_ptr<char, decltype(&g_free)> valid(g_utf8_make_valid(text.data(), ssize_t(text.size())),
                                                       g_free);
  return std::string(trimmed(valid.get()));
}

}  // namespace

bool hasMailAddress(const char* list) {
  return !parseAddresses(list).empty();
}

void writeMail(const ExportMailOptions& mail, std::span<const ExportedFile> files, const std::string& path) {
  const Owned<GMimeMessage> message =
      makeMessage(mail.subject ? mail.subject : "", mail.message ? mail.message : "", files);
  const std::pair<GMimeAddressType, const char*> recipients[] = {
      {GMIME_ADDRESS_TYPE_TO, mail.to}, {GMIME_ADDRESS_TYPE_CC, mail.cc}, {GMIME_ADDRESS_TYPE_BCC, mail.bcc}};
  for (const auto& [type, list] : recipients)
    for (const Owned<InternetAddress>& address : parseAddresses(list))
      internet_address_list_add(g_mime_message_get_addresses(message.get(), type), address.get());
  writeMessage(message.get(), path, GMIME_NEWLINE_FORMAT_UNIX);
}

void sendMail(const std::string& path) {
  const PrivateFolder folder;
  const std::string answer = folder / "answer";
  const char* arguments[] = {"/bin/sh", "-c", kSend, path.c_str(), answer.c_str(), nullptr};
  char* told = nullptr;
  g_spawn_sync(nullptr, const_cast<char**>(arguments), nullptr, G_SPAWN_DEFAULT, nullptr, nullptr, &told,
               nullptr, nullptr, nullptr);
  const std::unique_ptr<char, decltype(&g_free)> status(told, g_free);
  if (!told || !*told) throw ExportFailure(textId::exportNoMailProgram, {});
  if (trimmed(told) != "0") throw ExportFailure(textId::exportMailRefused, {beginningOf(answer)});
}

}  // namespace vr
