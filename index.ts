import './src/app/register'
