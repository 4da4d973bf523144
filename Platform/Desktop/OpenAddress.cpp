#include "Platform/Desktop/OpenAddress.h"

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <thread>

namespace Platform {

bool openAddress(const std::string& address) {
  char program[] = "xdg-open";
  std::string argument = address;
  char* const arguments[] = {program, argument.data(), nullptr};
  pid_t process;
  if (posix_spawnp(&process, program, nullptr, nullptr, arguments, environ) != 0) return false;
  // It may run as long as the browser that it starts, and leaves an entry behind until someone asks for its
  // result.
  std::thread([process] { waitpid(process, nullptr, 0); }).detach();
  return true;
}

}  // namespace Platform
