"""A web server on the loopback address for tests: web_server.py FOLDER [tls]

Prints its port. The path says how it answers; every request goes to FOLDER/requests, one a line, before that.
With "tls" it makes a certificate for "localhost" of its own, FOLDER/certificate.pem.
"""
import http.server
import ssl
import subprocess
import sys
import time

folder, tls = sys.argv[1], "tls" in sys.argv


class Handler(http.server.BaseHTTPRequestHandler):
    protocol_version = "HTTP/1.1"

    def do_GET(self):
        body = self.rfile.read(int(self.headers.get("Content-Length", 0)))
        with open(folder + "/requests", "ab") as file:
            file.write(f"{self.command} {self.path} {self.headers.get('Content-Type', '-')} ".encode() + body + b"\n")
        page = self.path.strip("/")
        if page == "silent":
            time.sleep(3600)
        elif page == "half":
            self.answer(200, b"the first half", length=100)
            self.close_connection = True
        elif page == "starts":
            self.answer(200, b"begun", length=100)
            self.wfile.flush()
            time.sleep(3600)
        elif page == "nul":
            self.answer(200, b"before\0after")
        elif page == "missing":
            self.answer(404, b"no such page")
        elif page.startswith("to/"):
            self.send_response(302)
            self.send_header("Location", page[3:])
            self.send_header("Content-Length", "0")
            self.end_headers()
        else:
            self.answer(200, self.command.encode() + b" " + body)

    do_POST = do_GET

    def answer(self, status, body, length=None):
        self.send_response(status)
        self.send_header("Content-Length", str(length or len(body)))
        self.end_headers()
        self.wfile.write(body)

    def log_message(self, *_):
        pass


server = http.server.ThreadingHTTPServer(("127.0.0.1", 0), Handler)
server.daemon_threads = True
server.handle_error = lambda *_: None  # clients break off on purpose
if tls:
    key, certificate = folder + "/key.pem", folder + "/certificate.pem"
    subprocess.run(["openssl", "req", "-x509", "-newkey", "ec", "-pkeyopt", "ec_paramgen_curve:prime256v1", "-nodes",
                    "-days", "2", "-subj", "/CN=localhost", "-addext", "subjectAltName=DNS:localhost",
                    "-keyout", key, "-out", certificate], check=True, stderr=subprocess.DEVNULL)
    context = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
    context.load_cert_chain(certificate, key)
    server.socket = context.wrap_socket(server.socket, server_side=True, do_handshake_on_connect=False)
print(server.server_port, flush=True)
server.serve_forever()
