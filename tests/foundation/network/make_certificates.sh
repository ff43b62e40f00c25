#!/bin/sh
# make_certificates.sh FOLDER: an issuer (ca.pem) and certificates by it, each with its key in one file.
set -e
cd "$1"
key='-newkey ec -pkeyopt ec_paramgen_curve:prime256v1 -nodes'
openssl req -x509 $key -keyout ca.key -out ca.pem -subj '/CN=Test issuer' -days 10
openssl req -x509 $key -keyout stranger.key -out stranger.crt -subj /CN=localhost -addext subjectAltName=DNS:localhost -days 10
cat stranger.crt stranger.key > stranger.pem

cat > ca.cnf <<END
[ca]
default_ca = issuer
[issuer]
database = index
serial = serial
new_certs_dir = .
default_md = sha256
policy = any
copy_extensions = copy
unique_subject = no
[any]
commonName = supplied
END
: > index
echo 01 > serial
issue() {
    openssl req $key -keyout "$1.key" -out "$1.csr" -subj "/CN=$2" -addext "subjectAltName=$2"
    openssl ca -batch -config ca.cnf -cert ca.pem -keyfile ca.key -in "$1.csr" -out "$1.crt" -notext -startdate 20200101000000Z -enddate "$3"
    cat "$1.crt" "$1.key" > "$1.pem"
}
issue good DNS:localhost,IP:127.0.0.1 20991231235959Z
issue other DNS:other.example 20991231235959Z
issue expired DNS:localhost 20200102000000Z
