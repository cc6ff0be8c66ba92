#include "mail_server.h"

#include <chrono>
#include <filesystem>
#include <stdexcept>
#include <thread>

namespace {

constexpr char kServer[] = R"(
import os, shlex, socketserver, ssl, subprocess, sys, threading
os.chdir(sys.argv[1])

class Session(socketserver.StreamRequestHandler):
  def say(self, text):
    self.wfile.write(text.encode() + b'\r\n')

  def handle(self):
    self.say('* OK [CAPABILITY IMAP4rev1] Hello')
    for line in self.rfile:
      tag, command = line.decode().rstrip('\r\n').split(' ', 1)
      print(command, file=open('heard', 'a'))
      name, *words = shlex.split(command)
      if name == 'LOGIN' and words != ['ann@example.com', 'open "sesame"\\']:
        self.say(tag + ' NO [AUTHENTICATIONFAILED] Who are you?')
      elif name == 'APPEND' and words[0] not in ('Reports/&AUEA8w-d&AXo-', 'Full', 'Lost'):
        self.say(tag + ' NO [TRYCREATE] There is no such folder.')
      elif name == 'APPEND':
        self.say('+ Go on')
        message = self.rfile.read(int(words[-1].strip('{}')) + 2)
        if words[0] == 'Lost': return
        if words[0] == 'Full':
          self.say(tag + ' NO [OVERQUOTA] No room is left.')
          continue
        open('message', 'wb').write(message[:-2])
        self.say(tag + ' OK Done')
      else:
        self.say(tag + ' OK Done')

class Server(socketserver.ThreadingTCPServer):
  daemon_threads = True
  def handle_error(self, request, address): pass

server = Server(('127.0.0.1', 0), Session)
if sys.argv[2] != '0':
  subprocess.run(['openssl', 'req', '-x509', '-newkey', 'rsa:2048', '-nodes', '-subj', '/CN=localhost',
                  '-addext', 'subjectAltName=DNS:localhost', '-keyout', 'key', '-out', 'certificate'],
                 check=True, stderr=subprocess.DEVNULL)
  context = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
  context.load_cert_chain('certificate', 'key')
  server.socket = context.wrap_socket(server.socket, server_side=True)
open('heard', 'w')
print(server.server_address[1], end='', file=open('port.new', 'w'), flush=True)
os.rename('port.new', 'port')
threading.Thread(target=server.serve_forever, daemon=True).start()
sys.stdin.read()
)";

}  // namespace

MailServer::MailServer(Encryption encryption) {
  writeFile(folder_ / "server.py", kServer);
  server_ = popen(
      ("exec python3 " + folder_ / "server.py" + " " + folder_.path + " " + std::to_string(int(encryption)))
          .c_str(),
      "we");
  if (!server_) throw std::runtime_error("Python cannot be started");
  for (int i = 0; !std::filesystem::exists(folder_ / "port"); ++i) {
    if (i == 3000) throw std::runtime_error("The mail server did not start");
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
}

MailServer::~MailServer() {
  pclose(server_);
}

std::string MailServer::port() const {
  return readFile(folder_ / "port");
}

std::string MailServer::heard() const {
  return readFile(folder_ / "heard");
}
