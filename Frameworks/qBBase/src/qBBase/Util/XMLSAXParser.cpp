#include "qBBase/Util/XMLSAXParser.h"

#include <libxml/xmlreader.h>

#include <algorithm>
#include <cstdio>
#include <cstring>

#include "qBBase/Util/Path.h"

namespace Util {
namespace {

const char* plainText(const xmlChar* text) {
  return text ? reinterpret_cast<const char*>(text) : "";
}

struct FreeXmlText {
  void operator()(xmlChar* text) const { xmlFree(text); }
};

/// The parse tells about faults by its result; without a listener the library writes them to the error
/// stream.
#if LIBXML_VERSION >= 21200
void ignoreError(void*, const xmlError*) {}
#else
void ignoreError(void*, xmlError*) {}
#endif

}  // namespace

struct XMLSAXParser::Document {
  struct Close {
    void operator()(FILE* file) const { std::fclose(file); }
  };

  /// Hands out the 4 bytes that tell the encoding, then one piece of markup at a time: the library drops all
  /// events of a piece that holds a fault, and joins the first two.
  static int readMarkup(void* context, char* buffer, int size) {
    auto& [file, shortestPiece] = *static_cast<Document*>(context);
    const bool isFirst = std::ftell(file.get()) == 0;
    int count = 0;
    while (count < size) {
      const int c = std::getc(file.get());
      if (c == EOF) break;
      buffer[count++] = static_cast<char>(c);
      if (isFirst ? count == 4 : c == '>' && count >= shortestPiece) break;
    }
    shortestPiece = std::min(2 * shortestPiece, size);
    return count == 0 && std::ferror(file.get()) ? -1 : count;
  }

  std::unique_ptr<FILE, Close> file;
  /// Grows until the next event: with each piece the library searches again for the end of what it has begun,
  /// which takes for ever in a text of '>' alone.
  int shortestPiece = 1;
};

XMLSAXParser::XMLSAXParser(XMLSAXParserHandler* handler, int options)
    : m_handler(handler), m_options(options) {}

XMLSAXParser::~XMLSAXParser() = default;

void XMLSAXParser::Release::operator()(_xmlTextReader* reader) const {
  xmlFreeTextReader(reader);
}

bool XMLSAXParser::ParseFile(const String& path) {
  // Opened here, because the library would take the path for an address and decode its percent signs.
  String native = Path::ToNative(path);
  return parse(std::fopen(native.CStr(), "rb"), native.CStr());
}

bool XMLSAXParser::ParseString(const String& text, const String& baseURL) {
  return ParseMemory(text.CStr(), text.Length(), baseURL.CStr());
}

bool XMLSAXParser::ParseString(const char* text, const char* baseURL) {
  return ParseMemory(text, text ? static_cast<uint32_t>(std::strlen(text)) : 0, baseURL);
}

bool XMLSAXParser::ParseMemory(const void* bytes, uint32_t size, const char* baseURL) {
  return parse(size > 0 ? fmemopen(const_cast<void*>(bytes), size, "rb") : nullptr, baseURL);
}

bool XMLSAXParser::parse(FILE* document, const char* baseURL) {
  m_reader.reset();
  m_document.reset(new Document{std::unique_ptr<FILE, Document::Close>(document)});
  if (document) {
    m_reader.reset(
        xmlReaderForIO(&Document::readMarkup, nullptr, m_document.get(), baseURL, nullptr, m_options));
  }
  return ReadAll();
}

bool XMLSAXParser::ReadAll() {
  if (!m_reader) return false;
  XMLSAXParserHandler silent;
  XMLSAXParserHandler& handler = m_handler ? *m_handler : silent;
  xmlTextReaderSetStructuredErrorHandler(m_reader.get(), ignoreError, nullptr);
  xmlTextReaderSetParserProp(m_reader.get(), XML_PARSER_SUBST_ENTITIES, 0);
  int result;
  while ((result = xmlTextReaderRead(m_reader.get())) == 1) {
    m_document->shortestPiece = 1;
    switch (xmlTextReaderNodeType(m_reader.get())) {
      case XML_READER_TYPE_ELEMENT:
        reportElement(handler);
        break;
      case XML_READER_TYPE_END_ELEMENT:
        handler.EndElement(plainText(xmlTextReaderConstName(m_reader.get())));
        break;
      case XML_READER_TYPE_TEXT:
        handler.Text(plainText(xmlTextReaderConstValue(m_reader.get())));
        break;
      default:
        break;
    }
  }
  return result == 0;
}

void XMLSAXParser::reportElement(XMLSAXParserHandler& handler) {
  std::unique_ptr<xmlChar, FreeXmlText> name(xmlTextReaderName(m_reader.get()));
  bool isEmpty = xmlTextReaderIsEmptyElement(m_reader.get()) == 1;
  handler.StartElement(plainText(name.get()), *this);
  if (isEmpty) handler.EndElement(plainText(name.get()));
}

/// Compares the names as they are written: the library's own search misses those with a prefix that the
/// document doesn't declare.
bool XMLSAXParser::moveToAttribute(const char* name) {
  if (!m_reader) return false;
  while (xmlTextReaderMoveToNextAttribute(m_reader.get()) == 1) {
    if (std::strcmp(plainText(xmlTextReaderConstName(m_reader.get())), name) == 0) return true;
  }
  xmlTextReaderMoveToElement(m_reader.get());
  return false;
}

bool XMLSAXParser::HasAttribute(const char* name) {
  if (!moveToAttribute(name)) return false;
  xmlTextReaderMoveToElement(m_reader.get());
  return true;
}

String XMLSAXParser::GetAttribute(const char* name) {
  if (!moveToAttribute(name)) return {};
  String value = plainText(xmlTextReaderConstValue(m_reader.get()));
  xmlTextReaderMoveToElement(m_reader.get());
  return value;
}

int XMLSAXParser::GetAttributeCount() {
  return m_reader ? xmlTextReaderAttributeCount(m_reader.get()) : 0;
}

std::vector<String> XMLSAXParser::GetAttributeNames() {
  std::vector<String> names;
  if (!m_reader) return names;
  while (xmlTextReaderMoveToNextAttribute(m_reader.get()) == 1) {
    names.emplace_back(plainText(xmlTextReaderConstName(m_reader.get())));
  }
  xmlTextReaderMoveToElement(m_reader.get());
  return names;
}

int XMLSAXParser::GetLine() const {
  return m_reader ? xmlTextReaderGetParserLineNumber(m_reader.get()) : 0;
}

int XMLSAXParser::GetColumn() const {
  return m_reader ? xmlTextReaderGetParserColumnNumber(m_reader.get()) : 0;
}

Exception::XMLReader::XMLReader(const String& message, const XMLSAXParser& parser)
    : Base("xml parse error: " + message +
           String(" at %1:%2").Arg(parser.GetLine()).Arg(parser.GetColumn())) {}

}  // namespace Util
