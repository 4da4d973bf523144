#include "qBBase/Util/Exception.h"

#include <iterator>

namespace Exception {

String Base::GetDescription() const {
  // The file name goes in by concatenation: a placeholder in it must not swallow the line number.
  return "Base:\n\t" + m_message + "\n\t" + m_file +
         String(" (%1): Thrown, GetLastError(): %2\n").Arg(m_line).Arg(0);
}

void Base::SetThrowSite(const char* file, int line) {
  m_file = file;
  m_line = line;
}

}  // namespace Exception

namespace Util::Exception {

String FileIO::GetDescription() const {
  return Base::GetDescription() + "\nFileIO:\n" + (m_folderPath.IsEmpty() ? m_filePath : m_folderPath) +
         ": " + GetErrorCodeText(m_code);
}

String FileIO::GetErrorCodeText(uint32_t code) {
  static constexpr const char* kTexts[] = {"File not found", "Open error",      "Read error",
                                           "Write error",    "Close error",     "Remove error",
                                           "Rename error",   "Unexpected error"};
  return code < std::size(kTexts) ? kTexts[code] : " Unknown error";
}

}  // namespace Util::Exception
