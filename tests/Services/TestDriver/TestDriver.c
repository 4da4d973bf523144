/* The library of a test driver, as somebody else would write it: its objects are tables of functions that are
 * made by hand, so an operation in the wrong place shows. It keeps no server; the test asks through the
 * functions at the end and reads a transcript of all that happened. */

#include <stdarg.h>
#include <stdbool.h>
#include <stdint.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#define EXPORT __attribute__((visibility("default")))

typedef void (*Function)(void);
typedef struct {
  const Function* table;
} Object;
typedef void (*Handler)(Object* request, uint64_t word, Object* response);

static char s_transcript[1 << 16];
static struct {
  char name[64];
  Handler handler;
} s_handlers[16];
static unsigned s_handlerCount;
static char s_request[64];
static char s_arguments[1024];
static bool s_failed;

static void note(const char* format, ...) {
  const size_t length = strlen(s_transcript);
  va_list arguments;
  va_start(arguments, format);
  vsnprintf(s_transcript + length, sizeof s_transcript - length, format, arguments);
  va_end(arguments);
}

static void wrongPlace(void) {
  fprintf(stderr, "Nobody should call this operation.\n");
  abort();
}
#define NONE wrongPlace

/* The request: "key=value" lines. */

static const char* getString(Object* self, const char* key) {
  static char s_value[1024];
  (void)self;
  for (const char* line = s_arguments; *line != 0;) {
    const size_t length = strcspn(line, "\n");
    if (strncmp(line, key, strlen(key)) == 0 && line[strlen(key)] == '=') {
      snprintf(s_value, sizeof s_value, "%.*s", (int)(length - strlen(key) - 1), line + strlen(key) + 1);
      return s_value;
    }
    line += length + (line[length] == '\n');
  }
  return NULL;
}
static bool getBool(Object* self, const char* key) {
  const char* const value = getString(self, key);
  return value != NULL && strcmp(value, "1") == 0;
}
static const Function kRequestTable[24] = {NONE, NONE, NONE, NONE, NONE, (Function)getBool,
                                           NONE, NONE, NONE, NONE, NONE, NONE,
                                           NONE, NONE, NONE, NONE, NONE, NONE,
                                           NONE, NONE, NONE, NONE, NONE, (Function)getString};

/* The answer. */

static void setBool(Object* self, bool value, const char* key) {
  (void)self;
  note("%s=%s;", key, value ? "yes" : "no");
}
static void setInt(Object* self, int value, const char* key) {
  (void)self;
  note("%s=%d;", key, value);
}
static void setFloat(Object* self, float value, const char* key) {
  (void)self;
  note("%s=%.3f;", key, value);
}
static void setString(Object* self, const char* value, const char* key) {
  (void)self;
  note("%s=%s;", key, value);
}
static void setError(Object* self, const char* message) {
  (void)self;
  s_failed = true;
  note("ERROR %s;", message);
}
static bool hasError(Object* self) {
  (void)self;
  return s_failed;
}
static const Function kResponseTable[13] = {(Function)setBool,
                                            NONE,
                                            NONE,
                                            (Function)setInt,
                                            NONE,
                                            NONE,
                                            NONE,
                                            (Function)setFloat,
                                            NONE,
                                            (Function)setString,
                                            NONE,
                                            (Function)setError,
                                            (Function)hasError};

/* The server. */

static void destroy(Object* self) {
  free(self);
  s_handlerCount = 0;
}
static int start(Object* self, const char* name, int port) {
  const char* const free = getenv("TEST_DRIVER_FREE_PORT");
  (void)self;
  note("start %s %d\n", name, port);
  return free != NULL && port != atoi(free);
}
static void shutDown(Object* self, uint64_t a, uint64_t b, uint64_t c, uint64_t d, uint64_t e) {
  (void)self;
  note("shutdown %d%d%d%d%d\n", (int)a, (int)b, (int)c, (int)d, (int)e);
}
static void poll(Object* self) {
  Object request = {kRequestTable}, response = {kResponseTable};
  char name[sizeof s_request];
  (void)self;
  if (s_request[0] == 0) return;
  strcpy(name, s_request);
  s_request[0] = 0;
  s_failed = false;
  for (unsigned index = 0; index < s_handlerCount; ++index)
    if (strcmp(s_handlers[index].name, name) == 0) s_handlers[index].handler(&request, 77, &response);
}
static void addHandler(Object* self, const char* request, Handler handler) {
  (void)self;
  note("handler %s\n", request);
  snprintf(s_handlers[s_handlerCount].name, sizeof s_handlers[0].name, "%s", request);
  s_handlers[s_handlerCount++].handler = handler;
}
static void reportDialog(Object* self, const char* title, const char* text, const char* buttons) {
  (void)self;
  note("dialog %s/%s/%s\n", title, text, buttons);
}
static void reportEvent(Object* self, const char* category, const char* text, uint32_t value) {
  (void)self;
  note("event %s/%s/%u\n", category, text, value);
}
static void reportText(Object* self, const char* text, uint32_t value) {
  (void)self;
  note("text %s/%u\n", text, value);
}
static void reportWindowEvent(Object* self, const char* text1, const char* text2, const char* event) {
  (void)self;
  note("window %s/%s/%s\n", text1, text2, event);
}
static const Function kServerTable[12] = {NONE,
                                          (Function)destroy,
                                          (Function)start,
                                          (Function)shutDown,
                                          (Function)poll,
                                          NONE,
                                          (Function)addHandler,
                                          NONE,
                                          (Function)reportDialog,
                                          (Function)reportEvent,
                                          (Function)reportText,
                                          (Function)reportWindowEvent};

EXPORT uint32_t RPCServer_Version(void) {
  const char* const version = getenv("TEST_DRIVER_VERSION");
  return version != NULL ? (uint32_t)atoi(version) : 4;
}
EXPORT Object* RPCServer_Create(void) {
  Object* const server = malloc(sizeof *server);
  server->table = kServerTable;
  return server;
}

/* What the test does with the driver. */

/* The program answers when it polls next. Arguments are lines of "key=value". */
EXPORT void TestDriver_Ask(const char* request, const char* arguments) {
  snprintf(s_request, sizeof s_request, "%s", request);
  snprintf(s_arguments, sizeof s_arguments, "%s", arguments);
}
EXPORT bool TestDriver_IsAnswered(void) {
  return s_request[0] == 0;
}
EXPORT const char* TestDriver_Transcript(void) {
  return s_transcript;
}
EXPORT void TestDriver_Forget(void) {
  s_transcript[0] = 0;
}
