"""server.py FOLDER [CERTIFICATE [LOG]]: answers on a free port, which it prints, and over TLS with a certificate.

GET gives the folder's files; PATH.raw is a whole answer, with its header, however wrong. POST and PUT give back what
they were sent; a form's files are kept in the folder, unless a file "full" is there."""

import email
import functools
import http.server
import os
import ssl
import sys


class Handler(http.server.SimpleHTTPRequestHandler):
    def do_GET(self):
        raw = self.translate_path(self.path) + ".raw"
        if not os.path.exists(raw):
            return super().do_GET()
        self.log_request()
        with open(raw, "rb") as answer:
            self.wfile.write(answer.read())

    def do_POST(self):
        body = self.rfile.read(int(self.headers["Content-Length"]))
        answer = f"{self.requestline}\n{self.headers['X-Test']}\n".encode() + body
        if self.headers.get_content_type() == "multipart/form-data":
            header = "Content-Type: " + self.headers["Content-Type"] + "\r\n\r\n"
            for part in email.message_from_bytes(header.encode() + body).get_payload():
                name = os.path.join(self.directory, part.get_filename())
                with open(name, "wb") as file:
                    file.write(part.get_payload(decode=True))
            answer = b"kept"
        elif self.headers.get_content_type() == "application/x-www-form-urlencoded":
            self.requestline += " " + body.decode()  # for the log
        self.send_response(507 if os.path.exists(os.path.join(self.directory, "full")) else 201)
        self.send_header("Content-Length", str(len(answer)))
        self.end_headers()
        self.wfile.write(answer)

    do_PUT = do_POST

    def log_request(self, *_):
        if len(sys.argv) > 3:
            with open(sys.argv[3], "a") as log:
                log.write(self.requestline + "\n")

    def log_message(self, *_):
        pass


server = http.server.ThreadingHTTPServer(("127.0.0.1", 0), functools.partial(Handler, directory=sys.argv[1]))
if len(sys.argv) > 2:
    context = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
    context.load_cert_chain(sys.argv[2])
    server.socket = context.wrap_socket(server.socket, server_side=True)
print(f"127.0.0.1:{server.server_port}", flush=True)
server.serve_forever()
