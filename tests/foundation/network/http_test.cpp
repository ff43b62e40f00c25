#include "foundation/network/http.h"

#include "foundation/files/file.h"
#include "foundation/network/servers.h"
#include "support/command.h"
#include "support/recording_progress.h"
#include "support/temporary_folder.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>

namespace {

constexpr uint32_t kLong = 20'000;

std::string Content(const std::string& path)
{
    std::string content;
    LReadFileBytes(path, content);
    return content;
}

} // namespace

TEST(Http, AnAnswerCountsOnlyWhenItIsWhole)
{
    using End = CannedServer::End;
    struct Case {
        const char* name;
        const char* headers;
        const char* body;
        End end;
        LTaskResult result;
    };
    const Case cases[] = {
        {"with its length", "Content-Length: 5\r\n", "hello", End::Hold, LTaskResult::Done},
        {"with more than its length", "CONTENT-LENGTH:5 \r\n", "hello again", End::Close, LTaskResult::Done},
        {"empty", "Content-Length: 0\r\n", "", End::Hold, LTaskResult::Done},
        {"until the connection ends", "", "hello", End::Close, LTaskResult::Done},
        {"until the connection breaks", "", "hello", End::Reset, LTaskResult::Failed},
        {"until nothing more comes", "", "hello", End::Hold, LTaskResult::Failed},
        {"cut off", "content-length: 6\r\n", "hello", End::Close, LTaskResult::Failed},
        {"chunked", "Transfer-Encoding: chunked\r\n", "5\r\nhello\r\n0\r\n\r\n", End::Close, LTaskResult::Failed},
        {"a negative length", "Content-Length: -1\r\n", "hello", End::Close, LTaskResult::Failed},
        {"a signed length", "Content-Length: +5\r\n", "hello", End::Close, LTaskResult::Failed},
        {"an endless length", "Content-Length: 18446744073709551615\r\n", "hello", End::Close, LTaskResult::Failed},
        {"two lengths", "Content-Length: 5\r\nContent-Length: 4\r\n", "hello", End::Close, LTaskResult::Failed},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        const std::string header = std::string("HTTP/1.1 200 OK\r\n") + c.headers + "\r\n";
        CannedServer server(header + c.body, c.end);
        const bool waits_in_vain = c.end == End::Hold && c.result == LTaskResult::Failed;
        LNullTaskProgress progress;
        std::string response;
        EXPECT_EQ(LHttpGet(progress, server.Address() + "/a?b", response, 4096, waits_in_vain ? 50 : kLong), c.result);
        if (c.result == LTaskResult::Done) {
            EXPECT_EQ(response, header + std::string(c.body).substr(0, 5));
            EXPECT_EQ(LHttpParseStatus(response), 200);
        }
        EXPECT_TRUE(server.Answered().Wait(kLong));
        EXPECT_EQ(server.Request(), "GET /a?b HTTP/1.0\r\nHost: " + server.Address() + "\r\n\r\n");

        const TemporaryFolder folder;
        const std::string file = folder / "file";
        std::ofstream(file) << "the old content";
        if (!waits_in_vain) {
            CannedServer again(header + c.body, c.end);
            EXPECT_EQ(LHttpDownloadFile(progress, "http://" + again.Address(), file, false), c.result);
            EXPECT_EQ(
                Content(file), c.result == LTaskResult::Done ? std::string(c.body).substr(0, 5) : "the old content");
        }
    }
}

TEST(Http, AnswersThatAreNoneFail)
{
    for (const char* answer : {"", "220 mail server\r\n\r\n", "HTTP/1.0 200 OK\r\n", "HTTP/1.0\r\n\r\n"}) {
        SCOPED_TRACE(answer);
        CannedServer server(answer);
        LNullTaskProgress progress;
        std::string response;
        EXPECT_EQ(LHttpGet(progress, server.Address(), response, 4096, kLong), LTaskResult::Failed);
    }
}

TEST(Http, ALongAnswerEndsWhereTheCallerHasNoMoreRoom)
{
    CannedServer server("HTTP/1.0 200 OK\r\n\r\n" + std::string(100'000, 'x'));
    LNullTaskProgress progress;
    std::string response;
    EXPECT_EQ(LHttpGet(progress, server.Address(), response, 1000, kLong), LTaskResult::Done);
    EXPECT_EQ(response.size(), 1000u);
}

TEST(Http, NothingCanBeSmuggledIntoARequest)
{
    CannedServer server("HTTP/1.0 200 OK\r\n\r\n");
    LNullTaskProgress progress;
    std::string response;
    int status;
    const std::string url = server.Address() + "/a\r\nX-Test: b";
    EXPECT_EQ(LHttpGet(progress, url, response, 4096, kLong), LTaskResult::Failed);
    EXPECT_EQ(LHttpPostForm(progress, url, "a=b", kLong), LTaskResult::Failed);
    EXPECT_EQ(LHttpsRequest(progress, "PUT", server.Address(), {"X: a\nY: b"}, "", status, response, kLong),
        LTaskResult::Failed);
    EXPECT_EQ(LHttpUploadFile(progress, server.Address(), "/etc/passwd", "a\r\nb", "text/plain", status, kLong),
        LTaskResult::Failed);
    EXPECT_EQ(server.Request(), "") << "it was not even connected to";
}

TEST(Http, ADownloadFollowsOneRedirect)
{
    CannedServer target("HTTP/1.0 200 OK\r\nContent-Length: 5\r\n\r\nhello");
    CannedServer redirect("HTTP/1.0 302 Found\r\nlocation: http://" + target.Address() + "/moved\r\n\r\n");
    CannedServer chain("HTTP/1.0 301 Moved\r\nLocation: http://" + redirect.Address() + "/\r\n\r\n");
    CannedServer nowhere("HTTP/1.0 302 Found\r\n\r\n");
    const TemporaryFolder folder;
    const std::string file = folder / "file";
    LNullTaskProgress progress;
    EXPECT_EQ(LHttpDownloadFile(progress, redirect.Address(), file, false), LTaskResult::Failed);
    EXPECT_EQ(LHttpDownloadFile(progress, chain.Address(), file, true), LTaskResult::Failed);
    EXPECT_EQ(LHttpDownloadFile(progress, nowhere.Address(), file, true), LTaskResult::Failed);
    EXPECT_FALSE(std::filesystem::exists(file));
    EXPECT_EQ(LHttpDownloadFile(progress, redirect.Address(), file, true), LTaskResult::Done);
    EXPECT_EQ(Content(file), "hello");
}

TEST(Http, RedirectsLeadWhereCurlSaysTheyDo)
{
    for (const char* location : {"http://other.example/x?y#z", "/x", "x", "./x", "../x", "../../../x", "//other/x",
             "x?to=http://a/", "/x?to=http://a/"}) {
        SCOPED_TRACE(location);
        CannedServer server(std::string("HTTP/1.0 302 Found\r\nLocation: ") + location + "\r\n\r\n");
        const std::string url = "http://" + server.Address() + "/a/b/c?d=/e";
        EXPECT_EQ(
            LHttpResolveLocation(url, location), OutputOf("curl -s -o /dev/null -w '%{redirect_url}' '" + url + "'"));
    }
}

TEST(Http, SplitsAddresses)
{
    struct Case {
        const char* url;
        const char* host;
        const char* path;
    };
    for (const Case& c : {
             Case{"http://host/a/b?c", "host", "/a/b?c"},
             {"https://host:8080", "host:8080", ""},
             {"host/a//b", "host", "/a//b"},
             {"http://host?a=//b", "host", "?a=//b"},
             {"host/a#part", "host", "/a"},
             {"", "", ""},
         }) {
        SCOPED_TRACE(c.url);
        std::string host;
        std::string path;
        LHttpSplitUrl(c.url, host, path);
        EXPECT_EQ(host, c.host);
        EXPECT_EQ(path, c.path);
    }
}

TEST(Http, SendsFormsToTheByte)
{
    LNullTaskProgress progress;
    CannedServer form_server;
    EXPECT_EQ(LHttpPostForm(progress, form_server.Address() + "/f", "a=b&c=d", kLong), LTaskResult::Done);
    EXPECT_TRUE(form_server.Answered().Wait(kLong));
    EXPECT_EQ(form_server.Request(),
        "POST /f HTTP/1.0\r\nHost: " + form_server.Address() +
            "\r\nContent-Type: application/x-www-form-urlencoded\r\nContent-Length: 7\r\n\r\na=b&c=d");

    const TemporaryFolder folder;
    std::ofstream(folder / "empty");
    CannedServer file_server("HTTP/1.1 413 Too large\r\n\r\n");
    int status = 0;
    EXPECT_EQ(
        LHttpUploadFile(progress, file_server.Address(), folder / "empty", "a \"b\"", "text/plain", status, kLong),
        LTaskResult::Done);
    EXPECT_EQ(status, 413);
    const std::string part = "--Tq7Rm3Yb4Al9Wp8Hg2Co1Bj5Nv6\r\nContent-Disposition: form-data; name=\"file\"; "
                             "filename=\"a %22b%22\"\r\nContent-Type: text/plain\r\n\r\n";
    EXPECT_EQ(file_server.Request(),
        "POST / HTTP/1.0\r\nHost: " + file_server.Address() +
            "\r\nContent-Type: multipart/form-data; boundary=Tq7Rm3Yb4Al9Wp8Hg2Co1Bj5Nv6\r\nContent-Length: " +
            std::to_string(part.size() + 35) + "\r\n\r\n" + part + "\r\n--Tq7Rm3Yb4Al9Wp8Hg2Co1Bj5Nv6--\r\n");
}

TEST(Http, AMissingFileAndOneTooLargeForAFormAreNotSent)
{
    const TemporaryFolder folder;
    std::ofstream(folder / "huge");
    std::filesystem::resize_file(folder / "huge", 4294967295);
    CannedServer server("HTTP/1.0 200 OK\r\n\r\n");
    LNullTaskProgress progress;
    int status;
    for (const char* name : {"huge", "missing"}) {
        EXPECT_EQ(LHttpUploadFile(progress, server.Address(), folder / name, "a", "text/plain", status, kLong),
            LTaskResult::Failed);
    }
    EXPECT_EQ(server.Request(), "");
}

TEST(Http, FilesTravelBothWays)
{
    const TemporaryFolder served;
    const TemporaryFolder folder;
    const ServerProgram server({"python3", TEST_DATA "/network/server.py", served.Path()});
    const std::string url = "http://localhost:" + server.Port() + "/";
    std::string content;
    for (int i = 0; content.size() < 3'000'000; ++i)
        content += std::to_string(i);
    std::ofstream(folder / "file") << content;

    RecordingProgress upload;
    int status = 0;
    EXPECT_EQ(LHttpUploadFile(upload, url, folder / "file", "sent", "application/octet-stream", status, kLong),
        LTaskResult::Done);
    EXPECT_EQ(status, 201);
    EXPECT_TRUE(Content(served / "sent") == content);

    RecordingProgress download;
    EXPECT_EQ(LHttpDownloadFile(download, url + "sent", folder / "back", false), LTaskResult::Done);
    EXPECT_TRUE(Content(folder / "back") == content);
    for (const RecordingProgress* progress : {&upload, &download}) {
        EXPECT_TRUE(std::is_sorted(progress->Fractions().begin(), progress->Fractions().end()));
        EXPECT_EQ(progress->Fractions().back(), 1);
    }
    EXPECT_EQ(LHttpDownloadFile(download, url + "missing", folder / "back", true), LTaskResult::Failed);
    EXPECT_TRUE(Content(folder / "back") == content);
}
