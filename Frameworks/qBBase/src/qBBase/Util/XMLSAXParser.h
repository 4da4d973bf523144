#pragma once

#include <cstdint>
#include <cstdio>
#include <memory>
#include <vector>

#include "qBBase/Util/Exception.h"
#include "qBBase/Util/String.h"
#include "qBBase/Util/noncopyable.h"

struct _xmlTextReader;

namespace Util {

class XMLSAXParser;

/// Receives a document's events in their order. Texts are UTF-8 and valid during the call.
class XMLSAXParserHandler {
 public:
  virtual ~XMLSAXParserHandler() = default;

  /// `attributes` is the parser, which answers for this element's attributes during the call.
  virtual void StartElement(const char* /*name*/, XMLSAXParser& /*attributes*/) {}
  /// Follows `StartElement` at once for an element without content.
  virtual void EndElement(const char* /*name*/) {}
  virtual void Text(const char* /*value*/) {}
};

/// Reads an XML document in one pass, without ever holding it as a tree. One thread at a time.
///
/// Every parse answers false when the document can't be opened or is malformed; the handler has then received
/// the events before the fault. What the handler throws ends the parse and reaches the caller.
class XMLSAXParser : public noncopyable {
 public:
  /// Without a handler the document is only read through. `options` are bits of libxml2's xmlParserOption.
  explicit XMLSAXParser(XMLSAXParserHandler* handler = nullptr, int options = 0);
  ~XMLSAXParser();

  bool ParseFile(const String& path);
  /// `baseURL` is what relative references in the document refer to; it may be empty.
  bool ParseString(const String& text, const String& baseURL);
  bool ParseString(const char* text, const char* baseURL);
  bool ParseMemory(const void* bytes, uint32_t size, const char* baseURL);
  /// Reads on to the end of the current document.
  bool ReadAll();

  bool HasAttribute(const char* name);
  /// Empty when the element has no such attribute.
  String GetAttribute(const char* name);
  int GetAttributeCount();
  /// In document order.
  std::vector<String> GetAttributeNames();

  /// Where the parser stands, counted from 1; 0 without a document.
  int GetLine() const;
  int GetColumn() const;

 private:
  struct Document;
  struct Release {
    void operator()(_xmlTextReader* reader) const;
  };

  /// Takes the open document over; null is one that can't be opened.
  bool parse(FILE* document, const char* baseURL);
  void reportElement(XMLSAXParserHandler& handler);
  /// On success the reader must be moved back to the element.
  bool moveToAttribute(const char* name);

  XMLSAXParserHandler* const m_handler;
  std::unique_ptr<Document> m_document;
  std::unique_ptr<_xmlTextReader, Release> m_reader;
  const int m_options;
};

namespace Exception {

/// What a handler throws for a document that it can't accept. The message tells the place in the document.
class XMLReader : public ::Exception::Base {
 public:
  XMLReader(const String& message, const XMLSAXParser& parser);
};

}  // namespace Exception
}  // namespace Util
