// Reads one HTTP request and keeps of it what the server uses: a head of thousands of fields costs no more than a short
// one. For http_server.cpp; it brings Boost.Beast along.
#pragma once

#include <string>
#include <string_view>

#include <boost/beast/http/basic_parser.hpp>

#include "server/connection.h"

namespace server {

namespace http = boost::beast::http;

class RequestParser : public http::basic_parser<true> {
public:
    // Bytes; a request that has more of either is an error.
    RequestParser(size_t head_limit, size_t body_limit) {
        eager(true);
        header_limit(uint32_t(head_limit));
        this->body_limit(body_limit);
    }

    http::verb method = http::verb::unknown;
    std::string target, body;
    std::string host, origin, authorization, encodings, forwarded_for, expect;  // fields of the head

private:
    using Error = boost::beast::error_code;
    using Text = boost::beast::string_view;

    std::string* place_of(http::field name, std::string_view text) {
        switch (name) {
            case http::field::host: return &host;
            case http::field::origin: return &origin;
            case http::field::authorization: return &authorization;
            case http::field::accept_encoding: return &encodings;
            case http::field::expect: return &expect;
            default: return boost::beast::iequals(Text(text.data(), text.size()), "X-Forwarded-For") ? &forwarded_for
                                                                                                     : nullptr;
        }
    }
    size_t add(Text piece) {
        append(body, {piece.data(), piece.size()});
        return piece.size();
    }

    void on_request_impl(http::verb verb, Text, Text path, int, Error&) override {
        method = verb;
        target.assign(path.data(), path.size());
    }
    void on_response_impl(int, Text, int, Error&) override {}
    void on_field_impl(http::field name, Text text, Text value, Error&) override {
        if (is_header_done()) return;  // behind a chunked body
        std::string* place = place_of(name, {text.data(), text.size()});
        if (place && place->empty()) place->assign(value.data(), value.size());
    }
    void on_header_impl(Error&) override {}
    void on_body_init_impl(const boost::optional<uint64_t>&, Error&) override {}
    size_t on_body_impl(Text piece, Error&) override { return add(piece); }
    void on_chunk_header_impl(uint64_t, Text, Error&) override {}
    size_t on_chunk_body_impl(uint64_t, Text piece, Error&) override { return add(piece); }
    void on_finish_impl(Error&) override {}
};

}  // namespace server
